// How fast a full calendar opens. `npm run bench` runs it with the others; on its own:
// `node scripts/bench/calendar.mjs`.
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { runnerImport } from 'vite';
import { newHome, runApp, runServices, servicesEnv } from '../run-app.mjs';

const EVENTS = 1_000;
const DAY_MS = 24 * 3600 * 1000;
const root = fileURLToPath(new URL('../..', import.meta.url));

/** @returns {Promise<import('../bench.mjs').Row[]>} */
export async function benchCalendar() {
  const home = newHome();
  await fillCalendar(home);
  const services = await runServices({ home });
  const app = await runApp({ home, env: servicesEnv(services) });
  const { page } = app;
  try {
    await page.evaluate('api.auth.login("demo@tindral.local", "tindral-demo")');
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
  } finally {
    await app.quit();
    await services.stop();
  }
}

/** Spread over the two months around today. */
async function fillCalendar(/** @type {string} */ home) {
  const { module: demo } = await runnerImport(`${root}standins/services/demo.ts`, {
    configFile: false,
    root,
  });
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
  const calendar = { added, first_seen: new Date().toISOString(), last_synced_at: null };
  mkdirSync(join(home, 'services'), { recursive: true });
  const file = join(home, `services/calendar-${demo.DEMO_USER.id}.json`);
  writeFileSync(file, JSON.stringify(calendar));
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

if (process.argv[1] && import.meta.url === pathToFileURL(process.argv[1]).href) {
  console.table(await benchCalendar());
}
