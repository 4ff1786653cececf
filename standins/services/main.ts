// The local services as a program: --data DIR [--port N] [--fresh] [--quiet].
import { parseArgs } from 'node:util';
import { startServices } from './index';

const { values } = parseArgs({
  options: {
    data: { type: 'string' },
    port: { type: 'string', default: '0' },
    fresh: { type: 'boolean', default: false },
    /** Tells only what somebody may be waiting for. */
    quiet: { type: 'boolean', default: false },
  },
});

// The addresses are the first line, whatever is logged while starting.
let log = (_line: string) => {};
const services = await startServices({
  dataDir: values.data,
  port: Number(values.port),
  fresh: values.fresh,
  // For tests that see a search through to its end.
  leadFillMs: Number(process.env.TINDRAL_LEAD_FILL_MS ?? 8000),
  log: (line) => log(line),
  ...(values.quiet && { trace: () => {} }),
});
const { supabaseUrl, anonKey, apiUrl, webUrl } = services;
console.log(JSON.stringify({ supabaseUrl, anonKey, apiUrl, webUrl }));
log = (line) => console.log(`${new Date().toTimeString().slice(0, 8)} ${line}`);

for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, async () => {
    await services.close();
    process.exit(0);
  });
}
