// How fast a conversation opens and a long reply grows, in a real browser. `npm run bench` runs
// it with the others; on its own: `node scripts/bench/markdown.mjs`.
import { part, runAlone, withBenchPage } from './bench-page.mjs';

export function benchMarkdown(/** @type {import('playwright-core').Browser} */ browser) {
  return withBenchPage(browser, 'chat/bench.html', async (page) => {
    /** @type {{ first: number, all: number }[]} */
    const openings = [];
    for (let time = 0; time < 5; time++) openings.push(await page.evaluate('bench.open()'));
    const { frames, touched } = await page.evaluate('bench.stream()');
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
        name: 'Draw the rest of it, median',
        value: part(
          openings.map(({ all }) => all),
          0.5,
        ),
        budget: 3000,
        unit: 'ms',
      },
      {
        name: 'Grow a reply of 32 kB, p95 of a frame',
        value: part(frames, 0.95),
        budget: 8,
        unit: 'ms',
      },
      { name: 'Other messages redrawn meanwhile', value: touched, budget: 0, unit: '' },
    ];
  });
}

await runAlone(import.meta.url, benchMarkdown);
