// What a streamed reply costs the main process. `npm run bench` runs it with the others; on its own:
// `node scripts/bench/agent-stream.mjs`.
import { fileURLToPath, pathToFileURL } from 'node:url';
import { runnerImport } from 'vite';

const root = fileURLToPath(new URL('../..', import.meta.url));

/** @returns {Promise<{ name: string, value: number, budget: number, unit: string }[]>} */
export async function benchAgentStream() {
  const { module } = await runnerImport(`${root}main/agent/turns/bench-stream.ts`, {
    configFile: false,
    root,
  });
  const times = [];
  const { log } = console;
  console.log = () => {};
  for (const kB of [2, 8, 32]) times.push(await module.timePerStreamEvent(kB * 1024));
  console.log = log;
  const [short, middle, long] = times;
  // The longest may cost twice the shortest: every event brings the whole text, which must be read.
  return [
    { name: 'An event of a 2 kB reply, main process', value: short, budget: 500, unit: 'µs' },
    { name: 'An event of an 8 kB reply', value: middle, budget: 2 * short, unit: 'µs' },
    { name: 'An event of a 32 kB reply', value: long, budget: 2 * short, unit: 'µs' },
  ];
}

if (process.argv[1] && import.meta.url === pathToFileURL(process.argv[1]).href) {
  console.table(await benchAgentStream());
}
