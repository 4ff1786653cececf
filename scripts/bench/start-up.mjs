// How long the window takes to its first paint, beside an empty window of the same platform.

import { fileURLToPath } from 'node:url';
import { newHome, runApp, runServices, servicesEnv } from '../run-app.mjs';
import { runAlone } from './alone.mjs';
import { part } from './bench-page.mjs';

const EMPTY = fileURLToPath(new URL('./empty-app.mjs', import.meta.url));
const RUNS = 7;

/** @returns {Promise<import('../bench.mjs').Row[]>} */
export async function benchStartUp() {
  const home = newHome();
  const services = await runServices({ home });
  const env = servicesEnv(services);
  const ours = [];
  const empty = [];
  // The first run of each fills the caches. The rest take turns, so that both meet the same machine.
  for (let run = 0; run <= RUNS; run++) {
    const times = [
      await firstPaint({ home, env, application: EMPTY }),
      await firstPaint({ home, env }),
    ];
    if (run === 0) {
      await signIn({ home, env });
      continue;
    }
    empty.push(times[0]);
    ours.push(times[1]);
  }
  await services.stop();
  // Other programs disturb some runs; the quickest tells the truth.
  const platform = part(empty, 0);
  return [
    { name: 'An empty window, from launch to first paint', value: platform, unit: 'ms' },
    {
      name: 'What ours takes longer',
      value: part(ours, 0) - platform,
      budget: 0.15 * platform,
      unit: 'ms',
    },
  ];
}

/** From here on the application restores a sign-in when it starts, as it does on most days. */
async function signIn(/** @type {Parameters<typeof runApp>[0]} */ options) {
  const app = await runApp(options);
  await app.page.waitForLoadState();
  await app.page.evaluate('api.auth.login("demo@tindral.local", "tindral-demo")');
  await app.quit();
}

/** @param {Parameters<typeof runApp>[0]} options */
async function firstPaint(options) {
  const app = await runApp(options);
  await app.page.waitForLoadState();
  const paintedAt = await app.page.evaluate(async () => {
    /** @type {PerformanceEntry} */
    const paint = await new Promise((resolve) => {
      new PerformanceObserver((list) => resolve(list.getEntries()[0])).observe({
        type: 'paint',
        buffered: true,
      });
    });
    return performance.timeOrigin + paint.startTime;
  });
  await app.quit();
  // Ours is drawn before it is shown; what counts is the moment at which both are true.
  return Math.max(paintedAt, app.shownAt() ?? 0) - app.startedAt;
}

await runAlone(import.meta.url, benchStartUp);
