// How fast the table of a dataset is with 10,000 rows of 12 columns, in a real browser. `npm run
// bench` runs it with the others; on its own: `node scripts/bench/datasets.mjs`.
import { runInBrowser } from './alone.mjs';
import { part, withBenchPage } from './bench-page.mjs';

export function benchDatasets(/** @type {import('playwright-core').Browser} */ browser) {
  return withBenchPage(browser, 'datasets/bench.html', async (page) => {
    /** @type {number[]} */
    const openings = [];
    for (let time = 0; time < 5; time++) openings.push(await page.evaluate('bench.open()'));
    const { frames, rows } = await page.evaluate('bench.scroll()');
    const search = await page.evaluate('bench.search()');
    const redrawn = await page.evaluate('bench.reload()');
    return [
      {
        name: 'Open a dataset of 10,000 rows, median',
        value: part(openings, 0.5),
        budget: 100,
        unit: 'ms',
      },
      {
        name: 'Scroll through it, p95 of a frame',
        value: part(frames, 0.95),
        budget: 8,
        unit: 'ms',
      },
      { name: 'Rows in the page, at most', value: rows, budget: 60, unit: '' },
      {
        name: 'Type a search, p95 of a letter',
        value: part(search.letters, 0.95),
        budget: 10,
        unit: 'ms',
      },
      {
        name: 'The rows that it leaves, p95 of a letter',
        value: part(search.rows, 0.95),
        budget: 100,
        unit: 'ms',
      },
      { name: 'Rows redrawn by a reload without news', value: redrawn, budget: 0, unit: '' },
    ];
  });
}

await runInBrowser(import.meta.url, benchDatasets);
