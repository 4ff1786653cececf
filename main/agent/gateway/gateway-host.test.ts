/*
 * Runs `GatewayHost` against real child processes, each a small Node script that plays a gateway
 * which gets ready, fails or is slow to end. `hostOf` hands out the scripts in order and keeps
 * each process it spawned, so a test can read from that list how many starts there were and which
 * process still lives. Waiting is done by polling, since exits and restarts happen in their own
 * time.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { afterEach, expect, test, vi } from 'vitest';
import { GatewayHost } from './gateway-host';

const hosts: GatewayHost[] = [];
afterEach(() => {
  // `splice` empties the list as well, so no host is stopped again after a later test.
  for (const host of hosts.splice(0)) host.stop();
});

/** A host whose gateway is a line of JavaScript; after the last one given, that one is repeated. */
function hostOf(scripts: string[], options: { readyWaitMs?: number; delays?: number[] } = {}) {
  const spawned: ChildProcess[] = [];
  const output: string[] = [];
  const onEnd = vi.fn();
  const host = new GatewayHost({
    port: 18789,
    onOutput: (chunk) => output.push(chunk),
    onEnd,
    readyWaitMs: options.readyWaitMs ?? 10_000,
    restartDelaysMs: options.delays ?? [],
    spawn: () => {
      // Guards the host's main rule in every test: if an older process still ran, this would throw
      // and the start would fail.
      expect(spawned.filter(isAlive), 'the one before must be gone').toEqual([]);
      // With three scripts, the fourth start takes index 2 again.
      const script = scripts[Math.min(spawned.length, scripts.length - 1)]!;
      const child = spawn(process.execPath, ['-e', script], { stdio: ['ignore', 'pipe', 'pipe'] });
      spawned.push(child);
      return child;
    },
  });
  hosts.push(host);
  return { host, spawned, output, onEnd };
}

/**
 * A process killed by a signal keeps `exitCode` at null, so both fields are needed.
 */
const isAlive = ({ exitCode, signalCode }: ChildProcess) => exitCode === null && !signalCode;
const stay = 'setInterval(() => {}, 1000);';
const sayReady = `console.log("gateway listening"); ${stay}`;

test.each([
  [
    'a ready word cut in two',
    `process.stdout.write("web: lis"); setTimeout(() => process.stdout.write("tening"), 50); ${stay}`,
    10_000,
  ],
  ['silence for the whole wait', stay, 50],
])('counts as ready: %s', async (_, script, readyWaitMs) => {
  const { host } = hostOf([script], { readyWaitMs });
  await host.start();
  expect(host.isReady).toBe(true);
  host.stop();
  // No waiting is needed: `stop` clears the ready state at once, before the process has ended.
  expect(host.isReady).toBe(false);
});

test.each([
  ['an early end', 'process.exit(3)', /exited unexpectedly with code 3/],
  [
    '"already", which only ends in a ready word',
    'console.log("already here"); process.exitCode = 4',
    /code 4/,
  ],
  [
    'a port that somebody else holds',
    `console.error("listen EADDR"+"INUSE"); ${stay}`,
    /the gateway port 18789/,
  ],
])('fails to start: %s', async (_, script, message) => {
  const { host, spawned } = hostOf([script]);
  await expect(host.start()).rejects.toThrow(message);
  expect(host.isReady).toBe(false);
  // Polled because with the taken port `start` rejects first, and the process is only then told to
  // end.
  await expect.poll(() => spawned.filter(isAlive)).toEqual([]);
  expect(spawned).toHaveLength(1);
});

test('comes back after a crash, also when the next start fails, and in the end gives up', async () => {
  const scripts = [sayReady, 'process.exit(1)', sayReady];
  const { host, spawned, onEnd } = hostOf(scripts, { delays: [1, 1] });
  await host.start();
  spawned[0]!.kill('SIGKILL');
  await once(spawned[0]!, 'exit');
  expect(host.isReady).toBe(false);

  await expect.poll(() => host.isReady).toBe(true);
  // The crash used the first delay and the failed second start the other. Getting ready doesn't
  // reset the count so soon, so the next crash finds no delay left.
  expect(spawned).toHaveLength(3);
  expect(onEnd).toHaveBeenCalledTimes(2);

  const error = vi.spyOn(console, 'error');
  spawned[2]!.kill('SIGKILL');
  await expect.poll(() => error).toHaveBeenCalledWith(expect.stringContaining('not started again'));
  expect(host.isReady).toBe(false);
});

test('a first start that fails is tried again', async () => {
  const { host } = hostOf(['process.exit(1)', sayReady], { delays: [1] });
  await expect(host.start()).rejects.toThrow('code 1');
  await expect.poll(() => host.isReady).toBe(true);
});

test('whoever needs a gateway that is down starts it, and all share that start', async () => {
  const { host, spawned } = hostOf(['process.exit(1)', sayReady]);
  await expect(host.start()).rejects.toThrow('code 1');
  // The first call launches, the second finds that launch under way and joins it; the third
  // returns at once.
  await Promise.all([host.ensureReady(), host.ensureReady()]);
  await host.ensureReady();
  expect(spawned.map(isAlive)).toEqual([false, true]);

  const overtaken = host.start();
  const waiting = host.ensureReady();
  // The newer `start` makes the older one reject, but `waiting` must not fail with it: it moves on
  // to the start that took over.
  await Promise.all([expect(overtaken).rejects.toThrow('called off'), host.start(), waiting]);
  expect(host.isReady).toBe(true);
});

test('two restarts at once make one, which waits for the old process and outlives its end', async () => {
  // Takes 100 ms to end after SIGTERM, long enough for a start that didn't wait to be caught by
  // the check in `spawn`.
  const slowToEnd = `process.on("SIGTERM", () => setTimeout(() => process.exit(), 100)); ${sayReady}`;
  const { host, spawned, onEnd } = hostOf([slowToEnd], { delays: [1] });
  await host.start();
  await Promise.all([host.restart(), host.restart()]);
  expect(spawned.map(isAlive)).toEqual([false, true]);
  expect(host.isReady).toBe(true);
  // What the old one was at has ended with it.
  expect(onEnd).toHaveBeenCalledOnce();
});

test('a restart asked for while the new process starts comes after it', async () => {
  const { host, spawned } = hostOf([sayReady]);
  await host.start();
  const first = host.restart();
  // Once the second process is spawned, the first restart can no longer be shared. The two calls
  // below therefore share a new one, which makes three processes in all.
  await expect.poll(() => spawned).toHaveLength(2);
  await Promise.all([first, host.restart(), host.restart()]);
  expect(spawned.map(isAlive)).toEqual([false, false, true]);
});

test('a stop calls off a restart that still waits for the old process', async () => {
  const { host, spawned } = hostOf([sayReady]);
  await host.start();
  const restart = host.restart();
  host.stop();
  await expect(restart).rejects.toThrow('called off');
  // The restart noticed that `stop` had come in between and never reached its own start.
  expect(spawned).toHaveLength(1);
});

test('whoever needs the gateway is given none that is about to be restarted', async () => {
  const { host, spawned } = hostOf([sayReady]);
  const started = host.start();
  // The restart has to come after the spawn, or it would overtake `started` and make it reject.
  await expect.poll(() => spawned).toHaveLength(1);
  void host.restart();
  // `ensureReady` waits for the pending restart rather than for the start under way, so it
  // resolves with the second process.
  await Promise.all([started, host.ensureReady()]);
  expect([spawned.length, spawned.map(isAlive)]).toEqual([2, [false, true]]);
});
