/*
 * Starts and ends the whole application in awkward moments and checks what is left: its exit code,
 * its log, its processes and what its page stored. The first and third tests drive the application
 * of the shared user; the others launch their own in a new home, so that a forced end doesn't
 * touch that user. Leftover processes are looked for by reading command lines from /proc, which
 * ties these tests to Linux.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readdirSync, readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { launchApp, newHome, servicesEnv } from '../scripts/run-app.mjs';
import { withUser } from './user';

const user = withUser();

test('a second launch hands its link to the running application and ends', async () => {
  await user.open();
  // The same home as the running application makes this a second launch. Its own log has to stay
  // empty, while the effect of the link appears in the log of the first.
  const second = await launchApp({
    home: user.home,
    env: servicesEnv(user.services),
    args: ['tindral://auth/callback?error=denied'],
  });
  await second.exited;
  expect([second.process.exitCode, second.log()]).toEqual([0, '']);
  await expect.poll(user.application.log).toContain('[DeepLink] OAuth error: denied');
});

test.each([
  'Tindral auth service initialized',
  '[LocalServer] Serving',
  'Starting gateway',
  'Gateway ready',
])('told to quit at "%s", the application ends and leaves nothing behind', async (moment) => {
  const home = newHome();
  const app = await launchApp({ home, env: servicesEnv(user.services) });
  // Looked at each 5 ms, so that the signal arrives close to the moment named and not some steps
  // later.
  await expect.poll(app.log, { interval: 5 }).toContain(moment);
  app.process.kill('SIGTERM');
  await app.exited;
  // A process that a signal has ended has null as its exit code, so 0 shows that the application
  // took SIGTERM itself and finished.
  expect(app.process.exitCode).toBe(0);
  // Arguments are parted by NUL in /proc, so this text matches the option followed by its value.
  // The home catches other processes started for this launch.
  await expect.poll(() => commandsNaming(home, `--port\0${app.gatewayPort}`)).toEqual([]);
  expect(app.log()).not.toMatch(/failed|exception|rejection/i);
});

test('without a working browser the application ends, and its gateway with it', async () => {
  const home = newHome();
  const app = await launchApp({ home, env: { TINDRAL_CHROMIUM: '/bin/false' } });
  await app.exited;
  expect(app.process.exitCode).toBe(1);
  // Without this, finding no gateway afterwards would prove nothing: it might never have been
  // started.
  expect(app.log()).toContain('Starting gateway');
  await expect.poll(() => commandsNaming(home, `--port\0${app.gatewayPort}`)).toEqual([]);
});

test('what the page has stored is there while another program has its port', async () => {
  await user.quit();
  await user.open();
  await user.page.evaluate(() => localStorage.setItem('kept', 'yes'));
  const address = user.page.url();
  await user.quit();
  const other = createServer((_request, response) => response.end('somebody else'));
  // localStorage belongs to an origin, port included. The page must come back under the same
  // address although this server now listens there, or "kept" would be out of reach.
  await new Promise<void>((done) => other.listen(Number(new URL(address).port), '127.0.0.1', done));
  await user.open();
  expect(user.page.url()).toBe(address);
  expect(await user.page.evaluate(() => localStorage.getItem('kept'))).toBe('yes');
  await user.page.getByPlaceholder('Work email').waitFor();
  await user.page.evaluate(() => {
    location.href = 'http://localhost/foreign';
  });
  await expect.poll(user.application.log).toContain('Blocked the window from leaving its page');
  other.close();
});

test('a second start shares the local services, also while they are too busy to answer', async () => {
  const home = newHome();
  const script = `
    const { startLocalServices } = await import('./scripts/local-services.mjs');
    const { addresses } = await startLocalServices({ fresh: false, showRequests: false });
    console.log(addresses.apiUrl);`;
  const start = () => {
    const starter = spawn(process.execPath, ['--input-type=module', '-e', script], {
      env: { ...process.env, HOME: home },
      stdio: ['ignore', 'pipe', 'inherit'],
    });
    // The event gives an array of one chunk, which String turns into its text. The line break
    // stays in it, on both sides of the later comparison.
    return { starter, address: once(starter.stdout, 'data').then(String) };
  };
  const first = start();
  const address = await first.address;
  const { pid } = JSON.parse(
    readFileSync(join(home, '.tindral/local-services/running.json'), 'utf8'),
  );
  try {
    // A stopped process still exists and keeps its port but answers nothing. The second start must
    // print the same address all the same.
    process.kill(pid, 'SIGSTOP');
    expect(await start().address).toBe(address);
  } finally {
    // The services would be started again by it.
    first.starter.kill('SIGKILL');
    process.kill(pid, 'SIGKILL');
  }
});

/** The command lines of this machine's processes that name one of the texts. */
function commandsNaming(...texts: string[]): string[] {
  return readdirSync('/proc')
    .filter((name) => /^\d+$/.test(name))
    .map(commandLine)
    .filter((line) => texts.some((text) => line.includes(text)));
}

/**
 * A process can end between the listing and this reading; it then counts as naming nothing.
 */
function commandLine(pid: string): string {
  try {
    return readFileSync(`/proc/${pid}/cmdline`, 'utf8');
  } catch {
    return '';
  }
}
