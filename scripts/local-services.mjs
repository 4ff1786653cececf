import { spawn } from 'node:child_process';
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { setTimeout } from 'node:timers/promises';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { fail, isAlive, root, say } from './setup.mjs';

/** @typedef {{ supabaseUrl: string, anonKey: string, apiUrl: string, webUrl: string }} Addresses */

const dataDir = join(homedir(), '.tindral', 'local-services');
const runningFile = join(dataDir, 'running.json');

/** Whether the environment or a settings file, which is loaded for this, names the hosted services. */
export function hostedServicesConfigured() {
  const mode = process.env.NODE_ENV || 'development';
  const file = ['.env.local', `.env.${mode}`, '.env']
    .map((name) => join(root, name))
    .find((name) => existsSync(name));
  if (file) process.loadEnvFile(file);
  return Boolean(process.env.SUPABASE_URL);
}

/**
 * Starts the local services, which end with this process, or finds those of a running application.
 * @param {{ fresh: boolean, showRequests: boolean }} options
 * @returns {Promise<{ addresses: Addresses, isOwn: boolean }>} `isOwn` for those that it started
 */
export async function startLocalServices({ fresh, showRequests }) {
  // Two sets would write over each other's data.
  const { takeInstanceLock } = await import(distFile('electron/single-instance.js'));
  if (!takeInstanceLock(dataDir, () => {}))
    return { addresses: await addressesOfOther(), isOwn: false };
  await endLeftBehind();
  // A Ctrl+C is the application's to handle: the services end after it.
  const options = { detached: process.platform !== 'win32' };
  const args = ['--data', dataDir, ...(showRequests ? [] : ['--quiet'])];
  const first = await spawnServices(fresh ? [...args, '--fresh'] : args, options);
  const { addresses } = first;
  let { child } = first;
  let isStopped = false;
  process.once('exit', () => {
    isStopped = true;
    rmSync(runningFile, { force: true });
    child.kill();
  });
  /** The application knows them by their port, so whatever ends them, they come back there. */
  const keep = (/** @type {typeof first} */ services) => {
    child = services.child;
    services.lines.on('line', (line) => console.log(line));
    const running = { starter: process.pid, pid: child.pid, addresses };
    writeFileSync(runningFile, JSON.stringify(running), { mode: 0o600 });
    child.once('exit', () => {
      if (isStopped) return;
      say('The local services have ended: starting them again.');
      const { port } = new URL(addresses.apiUrl);
      spawnServices([...args, '--port', port], options).then(keep, ({ message }) => say(message));
    });
  };
  keep(first);
  return { addresses, isOwn: true };
}

/**
 * Runs the program of the local services until it has told its addresses; `lines` is what it says
 * from then on.
 * @param {string[]} args
 * @param {import('node:child_process').SpawnOptions} options
 */
export async function spawnServices(args, options) {
  const program = fileURLToPath(distFile('services/index.js'));
  const child = spawn(process.execPath, [program, ...args], {
    ...options,
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const lines = createInterface({ input: child.stdout });
  /** @type {Addresses} */
  const addresses = await new Promise((resolve, reject) => {
    lines.once('line', (line) => resolve(JSON.parse(line)));
    child.once('exit', (code) => reject(new Error(`The local services ended with code ${code}`)));
  });
  return { child, addresses, lines };
}

/** The settings that point the application to local services. */
export function servicesEnv(/** @type {{ addresses: Addresses }} */ { addresses }) {
  return {
    SUPABASE_URL: addresses.supabaseUrl,
    SUPABASE_ANON_KEY: addresses.anonKey,
    TINDRAL_API_URL: addresses.apiUrl,
    TINDRAL_WEB_URL: addresses.webUrl,
    ANTHROPIC_DIRECT_BASE_URL: new URL(addresses.apiUrl).origin,
  };
}

const distFile = (/** @type {string} */ name) =>
  pathToFileURL(join(root, 'dist/standins', name)).href;

/** @returns {{ starter: number, pid: number, addresses: Addresses } | undefined} */
function readRunning() {
  try {
    return JSON.parse(readFileSync(runningFile, 'utf8'));
  } catch {
    return undefined;
  }
}

/** Waits for the services that another start has begun with, however slow they are. */
async function addressesOfOther() {
  for (const deadline = Date.now() + 60_000; Date.now() < deadline; await setTimeout(200)) {
    const running = readRunning();
    if (running && isAlive(running.starter)) return running.addresses;
  }
  fail('Another npm start doesn’t get its local services to run. End it, then try again.');
}

/** Ends the services whose application was killed, since nobody else would. */
async function endLeftBehind() {
  const running = readRunning();
  if (!running) return;
  rmSync(runningFile);
  const health = fetch(`${running.addresses.apiUrl}/health/`, {
    signal: AbortSignal.timeout(2000),
  });
  // Without an answer they may be busy; only a refusal says that they are gone.
  const areThere = await health.then(
    ({ ok }) => ok,
    ({ name }) => name === 'TimeoutError',
  );
  if (areThere && isAlive(running.pid)) process.kill(running.pid, 'SIGKILL');
}
