// Runs the built application as a user would have it, with a home of its own and a browser driver
// attached: for the tests that look at the whole, and for the benchmark.
import { spawn } from 'node:child_process';
import { randomInt } from 'node:crypto';
import { mkdtempSync } from 'node:fs';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { servicesEnv, spawnServices } from './local-services.mjs';
import { root, speechEnv } from './setup.mjs';
import { ensureDisplay, standInShell } from './shell.mjs';

export { servicesEnv };

/** @param {import('node:child_process').ChildProcess} child */
function ended(child) {
  return child.exitCode !== null || child.signalCode !== null
    ? Promise.resolve()
    : new Promise((resolve) => child.once('exit', resolve));
}

/**
 * A port that nothing listens on, below those that systems hand out to others at random.
 * @returns {Promise<number>}
 */
export function freePort() {
  const port = randomInt(10_000, 20_000);
  return new Promise((resolve) => {
    const server = createServer();
    server.once('error', () => resolve(freePort()));
    server.listen(port, '127.0.0.1', () => server.close(() => resolve(port)));
  });
}

/** An empty home folder; two runs with the same one are one user's two days. */
export function newHome() {
  return mkdtempSync(join(tmpdir(), 'tindral-home-'));
}

/** The environment of a user whose home is `home`. */
function userOf(/** @type {string} */ home) {
  const { XDG_CONFIG_HOME: _config, ...env } = process.env;
  return { ...env, ...speechEnv(), HOME: home, TMPDIR: home };
}

/**
 * Runs the local services for a user.
 * @param {{ home: string, port?: number, env?: NodeJS.ProcessEnv }} options
 */
export async function runServices({ home, port = 0, env = {} }) {
  const args = ['--data', join(home, 'services'), '--port', String(port)];
  const services = await spawnServices(args, { env: { ...userOf(home), ...env } });
  const { child, addresses } = services;
  /** @type {string[]} */
  const lines = [];
  services.lines.on('line', (line) => lines.push(line));
  const faults = `${new URL(addresses.apiUrl).origin}/_faults`;
  return {
    addresses,
    lines,
    port: Number(new URL(addresses.apiUrl).port),
    addFault: (/** @type {Record<string, unknown>} */ fault) =>
      fetch(faults, {
        method: 'POST',
        headers: { 'content-type': 'application/json' },
        body: JSON.stringify(fault),
      }),
    clearFaults: () => fetch(faults, { method: 'DELETE' }),
    stop: async () => {
      child.kill();
      await ended(child);
    },
  };
}

/**
 * Starts the application, as `runApp` does, but waits for nothing.
 * @param {{ home: string, env?: NodeJS.ProcessEnv, application?: string, args?: string[] }} options
 */
export async function launchApp({ home, env = {}, application, args = [] }) {
  await ensureDisplay();
  const [gatewayPort, driverPort] = await Promise.all([freePort(), freePort()]);
  const startedAt = Date.now();
  const shell = standInShell(application);
  const child = spawn(shell.command, [...shell.args, ...args], {
    cwd: root,
    env: {
      ...userOf(home),
      SUPABASE_URL: '',
      SUPABASE_ANON_KEY: '',
      TINDRAL_ENABLE_CDP: '1',
      TINDRAL_CDP_PORT: String(driverPort),
      TINDRAL_GATEWAY_PORT: String(gatewayPort),
      ...env,
    },
    stdio: ['ignore', 'pipe', 'pipe'],
  });
  let log = '';
  /** @type {number | undefined} */
  let shownAt;
  for (const stream of [child.stdout, child.stderr]) {
    stream?.on('data', (chunk) => {
      log += chunk;
      if (log.includes('[Main] Window shown')) shownAt ??= Date.now();
    });
  }
  const exited = ended(child);
  return {
    startedAt,
    gatewayPort,
    driverPort,
    process: child,
    exited,
    log: () => log,
    shownAt: () => shownAt,
  };
}

/**
 * Runs the application and attaches to its page.
 * @param {Parameters<typeof launchApp>[0]} options
 */
export async function runApp(options) {
  const app = await launchApp(options);
  const { process: child, exited } = app;
  const driver = await attach(app.driverPort, child, app.log);
  const page = await findPage(driver);
  return {
    ...app,
    page,
    /** Quits as the system would ask it to. */
    quit: async () => {
      await driver.close().catch(() => {});
      child.kill('SIGTERM');
      await exited;
    },
  };
}

/**
 * @param {number} port
 * @param {import('node:child_process').ChildProcess} child
 * @param {() => string} log
 */
async function attach(port, child, log) {
  for (const deadline = Date.now() + 30_000; Date.now() < deadline; ) {
    if (child.exitCode !== null) break;
    try {
      return await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
    } catch {
      await new Promise((resolve) => setTimeout(resolve, 20));
    }
  }
  child.kill();
  throw new Error(`The application did not open a window. It said:\n${log()}`);
}

/** @returns {Promise<import('playwright-core').Page>} the page of the main window */
async function findPage(/** @type {import('playwright-core').Browser} */ driver) {
  const context = driver.contexts()[0];
  if (!context) throw new Error('The browser has no context');
  const page = context.pages()[0] ?? (await context.waitForEvent('page'));
  // A window begins with an empty page of the platform's.
  await page.waitForURL(/^(http|file)/);
  return page;
}
