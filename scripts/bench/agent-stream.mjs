// What a streamed reply costs the main process. `npm run bench` runs it with the others; on its own:
// `node scripts/bench/agent-stream.mjs`.
import { runAlone } from './alone.mjs';
import { importSource } from './bench-app.mjs';

const SIZES = [2, 32, 128];

/** @returns {Promise<{ name: string, value: number, budget: number, unit: string }[]>} */
export async function benchAgentStream() {
  const module = await importSource('main/agent/turns/stream-fixture.ts');
  const { log } = console;
  console.log = () => {};
  const times = [];
  // Once for nothing: the first is slower than any that follow.
  await module.timePerStreamEvent(2 * 1024);
  for (const kB of SIZES) times.push(await module.timePerStreamEvent(kB * 1024));
  console.log = log;
  const [short = 0, ...longer] = times;
  // Every event brings the whole text; only what is new in it may cost much.
  return [
    { name: 'An event of a 2 kB reply, main process', value: short, budget: 250, unit: 'µs' },
    ...longer.map((value, at) => ({
      name: `An event of a ${SIZES[at + 1]} kB reply`,
      value,
      budget: 1.5 * short,
      unit: 'µs',
    })),
  ];
}

await runAlone(import.meta.url, benchAgentStream);
