/*
 * Tests the listing and running of skill scripts, the exec tool built on them, and the reader that
 * splits a command into words. Each test starts from a new folder with three skills, whose script
 * prints its arguments and two environment variables, and with a link that leads out of a skill.
 * The tests for scripts and for exec find their skills through the shared config, so beforeEach
 * has to fill it first.
 */
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { newFolder } from '../../bridge/shared/folder-fixture';
import { readWords } from './command-line';
import type { AgentConfig } from './config';
import { listSkills, runSkillScript } from './skills';
import { runCommand } from './tools/skills';
import type { ToolContext } from './tools/tool';

let root: string;
let config: AgentConfig;
/**
 * Nobody holds the controller, so this signal is never aborted.
 */
const signal = new AbortController().signal;

beforeEach(() => {
  root = newFolder('skills');
  // The folder notes exists in both directories, to show which one wins. Each SKILL.md carries its
  // path as the name, which tells the two apart.
  for (const folder of ['built-in/notes', 'own/notes', 'own/mine']) {
    mkdirSync(join(root, folder), { recursive: true });
    writeFileSync(
      join(root, folder, 'SKILL.md'),
      `---\nname: "${folder}"\ndescription: Does things\n---\nDo things.`,
    );
    writeFileSync(
      join(root, folder, 'tell.mjs'),
      'console.log(JSON.stringify([process.argv.slice(2), process.env.GIVEN, process.env.ANTHROPIC_API_KEY]))',
    );
  }
  writeFileSync(join(root, 'outside.mjs'), 'console.log("outside")');
  symlinkSync(join(root, 'outside.mjs'), join(root, 'built-in/notes/link.mjs'));
  config = {
    models: [],
    timeoutMs: 1000,
    workspace: root,
    builtInSkillDirs: [join(root, 'built-in')],
    userSkillsDir: join(root, 'own'),
    env: {},
  };
  // Set in the process that starts the script, to show that it isn't handed on.
  process.env.ANTHROPIC_API_KEY = 'secret';
});
afterEach(() => {
  delete process.env.ANTHROPIC_API_KEY;
});

test('runs a built-in script with its arguments as they are, and without keys', async () => {
  const skills = listSkills(config);
  // own/notes is absent because the id notes was already taken by the built-in skill.
  expect(skills.map(({ name }) => name)).toEqual(['built-in/notes', 'own/mine']);
  const args = ['a b', '$(whoami)', '"; rm x'];
  const file = join(root, 'built-in/notes/tell.mjs');
  const output = await runSkillScript(skills, file, args, { GIVEN: 'yes' }, signal);
  // A variable that isn't set is undefined in the script, and JSON turns that into null inside an
  // array.
  expect(JSON.parse(output)).toEqual([args, 'yes', null]);
});

test.each([
  'outside.mjs',
  'built-in/notes/link.mjs',
  'built-in/notes/SKILL.md',
  'built-in/notes/missing.mjs',
  'own/mine/tell.mjs',
])('does not run %s, and keeps its path to itself', async (file) => {
  // runSkillScript throws some errors before it returns a promise; the async wrapper turns those
  // into rejections, too.
  const run = async () => runSkillScript(listSkills(config), join(root, file), [], {}, signal);
  // The lookahead fails on a message that contains "skills-". A wrong folder or extension, as with
  // SKILL.md, ends in "no program"; link.mjs and missing.mjs pass that check and end in "not a
  // file".
  await expect(run).rejects.toThrow(/^(?!.*skills-).*(no program|not a file) of/);
});

test.each([
  ['node "$TINDRAL_NOTES_CLI" say', '["say"],"secret"'],
  ['node "$TINDRAL_NOTES_CLI" "$TINDRAL_PROXY_SECRET"', 'A shell would replace'],
  ['node built-in/notes/tell.mjs', 'Only programs of the skills'],
  ['node -e 1 "$TINDRAL_NOTES_CLI"', 'Only programs of the skills'],
  ['sh "$TINDRAL_NOTES_CLI"', 'Only programs of the skills'],
])('asked for %j, the agent reads %s', async (command, answer) => {
  const env = {
    TINDRAL_NOTES_CLI: join(root, 'built-in/notes/tell.mjs'),
    TINDRAL_PROXY_SECRET: 'secret',
    GIVEN: 'secret',
  };
  // Only the two fields that exec reads are filled in, hence the cast.
  const context = { skills: listSkills(config), env } as unknown as ToolContext;
  const run = runCommand.prepare({ command }, context).run(signal);
  // A refusal becomes text as well, so one expectation serves both outcomes.
  const { text } = await run.catch(({ message }) => ({ text: message }));
  expect(text).toContain(answer);
});

test.each([
  [
    `node "$CLI" find --query 'a "b" $5' --count 3`,
    ['node', '/x y', 'find', '--query', 'a "b" $5'],
  ],
  [
    `node \${CLI}/a 'it'\\''s' "say \\"\\$5\\"" \\\n --end`,
    ['node', '/x y/a', "it's", 'say "$5"', '--end'],
  ],
  [`a '' "1\n2"`, ['a', '', '1\n2']],
])('reads %s as a shell would', (line, words) => {
  // The first line has seven words, of which the first five are compared.
  expect(readWords(line, { CLI: '/x y' }).slice(0, 5)).toEqual(words);
});

test.each([
  'a; b',
  'a && b',
  'a | b',
  'a\nb',
  'a > b',
  'a `b`',
  'a "$(b)"',
  'a "$HOME"',
  'a "costs $5"',
  "a 'b",
])('refuses %j, for which it takes a shell', (line) => {
  expect(() => readWords(line, {})).toThrow(/one plain command|A shell would replace/);
});
