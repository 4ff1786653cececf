// How fast a full calendar opens. `npm run bench` runs it with the others; on its own:
// `node scripts/bench/calendar.mjs`.

import { newHome } from '../run-app.mjs';
import { runAlone } from './alone.mjs';
import { prepareDocument, withApp } from './bench-app.mjs';

const EVENTS = 1_000;
const DAY_MS = 24 * 3600 * 1000;

/** @returns {Promise<import('../bench.mjs').Row[]>} */
export async function benchCalendar() {
  const home = newHome();
  await fillCalendar(home);
  return withApp({ home }, async ({ page }) => {
    await page.getByRole('button', { name: 'Meetings', exact: true }).click();
    await page.getByText(/\d meetings today/).waitFor();
    const times = [];
    for (let round = 0; round < 5; round++) times.push(await page.evaluate(timeMonth));
    return [
      {
        name: `Month of a calendar with ${EVENTS} events, slowest`,
        value: Math.max(...times),
        unit: 'ms',
        budget: 100,
      },
    ];
  });
}

/** Spread over the two months around today. */
async function fillCalendar(/** @type {string} */ home) {
  const first = Date.now() - 29 * DAY_MS;
  const added = Array.from({ length: EVENTS }, (_, index) => {
    const start = first + (index * 58 * DAY_MS) / EVENTS;
    return {
      id: `event-${index}`,
      google_event_id: `google-${index}`,
      title: `Meeting ${index}`,
      start_time: new Date(start).toISOString(),
      end_time: new Date(start + 45 * 60_000).toISOString(),
      all_day: false,
      attendees: [],
    };
  });
  const first_seen = new Date().toISOString();
  await prepareDocument(home, 'calendar', { added, first_seen, last_synced_at: null });
}

/** Runs in the page: from the press of "Month" to the frame that shows it, and back to the day. */
async function timeMonth() {
  const press = (/** @type {string} */ name) =>
    [.../** @type {NodeListOf<HTMLElement>} */ (document.querySelectorAll('[role="radio"]'))]
      .find(({ textContent }) => textContent === name)
      ?.click();
  const frame = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
  const start = performance.now();
  press('Month');
  do await frame();
  while (!document.querySelector('[data-panel="meetings"] td button'));
  const took = performance.now() - start;
  press('Today');
  await frame();
  return took;
}

await runAlone(import.meta.url, benchCalendar);
