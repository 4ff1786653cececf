/*
 * Runs the gateway as a process of its own, set up from the command line and the environment.
 * Arguments and the config file are checked before anything listens, and a refusal goes through
 * `end`, which prints the reason and exits with 1. Once the gateway stands, signals and a watch on
 * the parent process lead to `stop`, which closes it and exits with 0.
 */
import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { parseArgs } from 'node:util';
import { configPath } from './config';
import { dayLog } from './day-log';
import { parseFaults } from './faults';
import { startGateway } from './server';

const USAGE = 'Usage: moltbot gateway --port <number> --token <secret> [--allow-unconfigured]';

const { positionals, values } = parseArgs({
  allowPositionals: true,
  options: {
    port: { type: 'string', default: '18789' },
    token: { type: 'string' },
    'allow-unconfigured': { type: 'boolean', default: false },
  },
});
/**
 * Text that is no number becomes NaN and fails the integer check below. 0 passes: the system then
 * picks a free port, which the line printed at the end names.
 */
const port = Number(values.port);
const stateDir = process.env.MOLTBOT_STATE_DIR || join(homedir(), '.moltbot');

if (positionals[0] !== 'gateway' || !values.token || !Number.isInteger(port)) end(USAGE);
if (!values['allow-unconfigured'] && !existsSync(configPath(stateDir)))
  end(`There is no ${configPath(stateDir)}. Write one, or start with --allow-unconfigured.`);

const faults = parseFaults(process.env.MOLTBOT_FAULTS || undefined);
if (faults.portInUse) end(`listen EADDRINUSE: address already in use 127.0.0.1:${port}`);

const gateway = await startGateway({
  port,
  token: values.token!,
  stateDir,
  browserPort: port + 11,
  faults,
  log: dayLog,
  print: (text) => process.stdout.write(text),
}).catch((error: Error) => end(error.message));

process.on('SIGTERM', stop);
process.on('SIGINT', stop);
// An application that crashed can't say goodbye: nobody is left to hear what its routines find.
const parent = process.ppid;
// A process whose parent dies is handed to another, so a changed `ppid` means the parent is gone.
// `unref` keeps this timer from holding the process open by itself.
setInterval(() => process.ppid === parent || stop(), 1_000).unref();

// The server accepts connections already; what waits here is the line that announces it.
if (faults.readyAfterMs) await wait(faults.readyAfterMs);
if (!faults.neverReady) {
  console.log(`Gateway listening on ws://127.0.0.1:${gateway.port} (process ${process.pid})`);
}
dayLog('gateway started');
if (faults.exitAfterMs !== undefined) setTimeout(() => process.exit(1), faults.exitAfterMs);

function stop() {
  gateway.close();
  process.exit(0);
}

function end(why: string): never {
  console.error(why);
  process.exit(1);
}
