/*
 * Runs the benchmarks one after another and prints each figure beside its budget. Setup comes
 * first, since the benchmarks need the packages, the browser and the build. Each benchmark returns
 * rows, which print writes out before the next one starts, so that no two compete for the machine.
 * The last two share one browser, which is closed before the temporary folder is cleared away.
 */
import {
  ensureBrowser,
  ensureBuilt,
  ensurePackages,
  ensureSpeech,
  findBrowser,
  inTurn,
  readArguments,
  say,
} from './setup.mjs';
import makeTemporaryFolder from './temporary-folder.mjs';

/** @typedef {{ name: string, value: number, unit: string, budget?: number }} Row */

const HELP = `npm run bench   measures what must be fast, beside its budget

The figures of one run belong together: other machines, and this one when busy, give others.`;

readArguments(HELP, []);
await inTurn(async () => {
  ensurePackages();
  ensureBrowser();
  ensureSpeech();
  await ensureBuilt();
});

const clearAway = makeTemporaryFolder();
/**
 * These are imported dynamically because static imports load before any statement here runs, and
 * so before ensurePackages has done its work.
 */
const { chromium } = await import('playwright-core');
const { benchStartUp } = await import('./bench/start-up.mjs');
const { benchAgentStream } = await import('./bench/agent-stream.mjs');
const { benchAccounts } = await import('./bench/accounts.mjs');
const { benchCalendar } = await import('./bench/calendar.mjs');
const { benchSearch } = await import('./bench/search.mjs');
const { benchRecording } = await import('./bench/recording.mjs');
const { benchMarkdown } = await import('./bench/markdown.mjs');
const { benchDatasets } = await import('./bench/datasets.mjs');

say('Starting the application a few times…');
print(await benchStartUp());
say('Streaming replies through the main process…');
print(await benchAgentStream());
say('Working with ten thousand accounts…');
print(await benchAccounts());
say('Opening a full calendar…');
print(await benchCalendar());
say('Searching two hundred conversations…');
print(await benchSearch());
say('Recording for an hour, in short…');
print(await benchRecording());
say('Opening and growing conversations in the page…');
const browser = await chromium.launch({ executablePath: findBrowser() });
print(await benchMarkdown(browser));
say('Opening and scrolling a large dataset…');
print(await benchDatasets(browser));
await browser.close();
await clearAway();

function print(/** @type {Row[]} */ rows) {
  // Small figures keep one decimal: 3.14 becomes 3.1, while 250.4 becomes 250.
  const number = (/** @type {number} */ value) => value.toFixed(value < 10 ? 1 : 0);
  for (const { name, value, unit, budget } of rows) {
    const allowed = budget === undefined ? '' : `  of ${number(budget)} ${unit}`;
    // Compares the unrounded value, so 200.3 against a budget of 200 is marked although both print
    // as 200. A row without a budget is never marked.
    const mark = budget !== undefined && value > budget ? '  ← over its budget' : '';
    console.log(`  ${name.padEnd(46)} ${number(value).padStart(6)} ${unit}${allowed}${mark}`);
  }
}
