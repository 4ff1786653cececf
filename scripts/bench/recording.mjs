// What an hour's recording costs. `npm run bench` runs it with the others; on its own:
// `node scripts/bench/recording.mjs`.

import { execFileSync } from 'node:child_process';
import { runAlone } from './alone.mjs';
import { withApp } from './bench-app.mjs';

/** As long as caches need to fill. */
const FIRST_MINUTES = 20;
/** What a recorder gives a minute. */
const PIECE_BYTES = 500_000;

/** @returns {Promise<import('../bench.mjs').Row[]>} */
export async function benchRecording() {
  // Nothing is written down: the pieces below hold no speech.
  return withApp({ env: { TINDRAL_WHISPER_DIR: '' } }, async (app) => {
    const { page } = app;
    const button = (/** @type {string} */ name) => page.getByRole('button', { name, exact: true });
    await button('Meetings').click();
    await page.evaluate(rememberRecorders);
    await button('Record').click();
    await page.getByRole('button', { name: 'Microphone only' }).click();
    await button('Stop recording').waitFor();
    const devTools = await page.context().newCDPSession(page);
    const memoryAfter = async (/** @type {number} */ minutes) => {
      await page.evaluate(recordMinutes, [minutes, PIECE_BYTES]);
      // In an hour there is time for it.
      await devTools.send('HeapProfiler.collectGarbage');
      return memoryOf(app.process.pid);
    };
    const before = await memoryAfter(FIRST_MINUTES);
    return [
      {
        name: 'Memory that an hour of recording adds',
        value: (await memoryAfter(60)) - before,
        unit: 'MB',
        budget: 60,
      },
    ];
  });
}

/** Runs in the page, before the recording begins. */
function rememberRecorders() {
  const { start } = MediaRecorder.prototype;
  const recorders = Object.assign(window, { recorders: /** @type {MediaRecorder[]} */ ([]) });
  MediaRecorder.prototype.start = function (slice) {
    recorders.recorders.push(this);
    start.call(this, slice);
  };
}

/** Runs in the page: hands over what the recorders would, faster. */
async function recordMinutes(/** @type {number[]} */ [minutes = 0, size = 0]) {
  const { recorders, api } = /** @type {any} */ (window);
  const written = async () => (await api.meetings.recording.state()).chunkCount;
  for (let minute = 0; minute < minutes; minute++) {
    const before = await written();
    for (const recorder of recorders) {
      const data = new Blob([new Uint8Array(size)]);
      recorder.dispatchEvent(new BlobEvent('dataavailable', { data }));
    }
    while ((await written()) === before) await new Promise((resolve) => setTimeout(resolve, 5));
  }
}

/** Of a process and all that it has started, in MB. */
function memoryOf(/** @type {number | undefined} */ root) {
  const rows = execFileSync('ps', ['-eo', 'pid=,ppid=,rss='], { encoding: 'utf8' })
    .trim()
    .split('\n')
    .map((line) => line.trim().split(/\s+/).map(Number));
  const family = new Set([root]);
  let kilobytes = 0;
  // Children come after their parents.
  for (const [pid, parent, size = 0] of rows) {
    if (!family.has(pid) && !family.has(parent)) continue;
    family.add(pid);
    kilobytes += size;
  }
  return kilobytes / 1000;
}

await runAlone(import.meta.url, benchRecording);
