// How fast a conversation opens and a long reply grows, in a real browser. `npm run bench` runs
// it with the others; on its own: `node scripts/bench/markdown.mjs`.
import { runInBrowser } from './alone.mjs';
import { part, withBenchPage } from './bench-page.mjs';

/**
 * All measurements share one page, so their order matters: the short reply is streamed before the
 * page is filled, and its median is the yardstick for the two later streams.
 */
export function benchMarkdown(/** @type {import('playwright-core').Browser} */ browser) {
  return withBenchPage(browser, 'chat/bench.html', async (page) => {
    /** @type {{ first: number, all: number }[]} */
    const openings = [];
    // Five rounds make the median a real sample: part() sorts them and takes index floor(5 × 0.5)
    // = 2, the third smallest.
    for (let time = 0; time < 5; time++) openings.push(await page.evaluate('bench.open()'));
    const { steps: short } = await page.evaluate('bench.stream(2_000)');
    const { steps: long, touched } = await page.evaluate('bench.stream(128_000)');
    // Has to come before the typing and the second 2 kB stream, since both are to be measured in a
    // crowded page.
    await page.evaluate('bench.fill(5_000)');
    const letters = await page.evaluate('bench.type()');
    const { steps: crowded } = await page.evaluate('bench.stream(2_000)');
    // Two budgets are relative: if the short reply's median step is 4 ms, the 128 kB reply and the
    // crowded page may each take 6 ms, so a slower machine raises both limits.
    return [
      {
        name: 'Open a conversation of 100 long messages, median',
        value: part(
          openings.map(({ first }) => first),
          0.5,
        ),
        budget: 100,
        unit: 'ms',
      },
      {
        name: 'Until the whole of it is drawn, median',
        value: part(
          openings.map(({ all }) => all),
          0.5,
        ),
        budget: 500,
        unit: 'ms',
      },
      {
        name: 'A step of a reply of 2 kB, median',
        value: part(short, 0.5),
        budget: 8,
        unit: 'ms',
      },
      {
        name: 'A step of one of 128 kB',
        value: part(long, 0.5),
        budget: 1.5 * part(short, 0.5),
        unit: 'ms',
      },
      {
        name: 'A step of 2 kB after 5,000 messages',
        value: part(crowded, 0.5),
        budget: 1.5 * part(short, 0.5),
        unit: 'ms',
      },
      { name: 'A letter typed there', value: part(letters, 0.5), budget: 8, unit: 'ms' },
      { name: 'Other messages redrawn meanwhile', value: touched, budget: 0, unit: '' },
    ];
  });
}

await runInBrowser(import.meta.url, benchMarkdown);
