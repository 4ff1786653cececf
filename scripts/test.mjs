/*
 * Sets up the project, checks types, style and imports, and only then builds and runs the tests,
 * whose exit code becomes the command's own. Set-up and build go through inTurn, so that commands
 * running side by side take turns.
 */
import {
  ensureBrowser,
  ensureBuilt,
  ensurePackages,
  ensureSpeech,
  fail,
  inTurn,
  readArguments,
  runNode,
  say,
} from './setup.mjs';

const HELP = `npm test [-- options] [words…]   checks types, style and imports, then runs the tests

  --quick     leave out the tests that open the application
  words       run only test files whose path contains one of them
  --help      show this`;

const given = readArguments(HELP, ['--quick'], { takesWords: true });
const words = given.filter((word) => !word.startsWith('-'));

await inTurn(() => {
  ensurePackages();
  ensureBrowser();
  ensureSpeech();
});

say('Checking types, style and imports…');
/**
 * A static import would load before the set-up above has run.
 */
const { wrongImports } = await import('./imports.mjs');
const [types, style] = await Promise.all([
  runNode(['node_modules/typescript/bin/tsc', '-p', '.']),
  runNode(['node_modules/@biomejs/biome/bin/biome', 'check', '--error-on-warnings', '.']),
]);
/**
 * Nothing stops at the first finding: all three checks report before the command fails.
 */
const wrong = wrongImports();
for (const line of wrong) console.error(line);
if (types !== 0 || style !== 0 || wrong.length > 0) fail('The checks above failed.');

await inTurn(ensureBuilt);
say('Running the tests…');
const projects = given.includes('--quick') ? ['--project', 'unit'] : [];
process.exit(
  await runNode(['node_modules/vitest/vitest.mjs', 'run', ...projects, ...words], {
    env: { ...process.env, TINDRAL_SHELL: 'chromium' },
  }),
);
