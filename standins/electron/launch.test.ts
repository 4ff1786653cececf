import { type ChildProcess, spawn } from 'node:child_process';
import { readdirSync, readFileSync, readlinkSync } from 'node:fs';
import { join } from 'node:path';
import { build } from 'vite';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { newFolder } from '../../bridge/shared/folder-fixture';
import { ensureDisplay, type VirtualDisplay } from './display';

const folder = newFolder('electron-stand-in');
const started: ChildProcess[] = [];
let display: VirtualDisplay | undefined;

beforeAll(async () => {
  const input = ['index.ts', 'register.ts'].map((name) => join(import.meta.dirname, name));
  const rollupOptions = { input, output: { entryFileNames: '[name].js' } };
  const outDir = join(folder, 'built');
  await build({
    configFile: false,
    logLevel: 'error',
    build: { ssr: true, outDir, target: 'node20', rollupOptions },
  });
  display = await ensureDisplay();
});

afterAll(() => {
  for (const child of started) child.kill('SIGKILL');
  display?.close();
});

/** Starts the small application beside this file as a user's launch would. */
function launch(...args: string[]) {
  const hook = join(folder, 'built', 'register.js');
  const app = join(import.meta.dirname, 'app-fixture.mjs');
  const child = spawn(process.execPath, ['--import', hook, app, ...args], {
    env: { ...process.env, HOME: folder, XDG_CONFIG_HOME: join(folder, 'config') },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  started.push(child);
  let output = '';
  child.stdout.on('data', (text) => {
    output += text;
  });
  // `close` comes after the output streams have ended, which `exit` doesn't promise, so `lines` is
  // complete once this resolves; the value is null when a signal ended the child.
  const ended = new Promise<number | null>((resolve) => child.on('close', resolve));
  const says = (line: string) => expect.poll(() => output.split('\n')).toContain(line);
  return { child, ended, says, lines: () => output.trim().split('\n') };
}

test('a second launch hands over its arguments and ends; quitting closes in order', async () => {
  const first = launch();
  await first.says('shown');
  const second = launch('tindral://auth/callback');
  expect(await second.ended).toBe(0);
  expect(second.lines()).toEqual(['second']);
  await first.says('launched tindral://auth/callback');

  first.child.kill('SIGTERM');
  expect(await first.ended).toBe(0);
  // The first two lines are `shown` and the `launched` one awaited above.
  expect(first.lines().slice(2)).toEqual(['before-quit', 'closed', 'will-quit', 'quit']);
});

test('an application that is killed leaves no browser behind, and starts again', async () => {
  const killed = launch();
  await killed.says('shown');
  const [name] = readdirSync(join(folder, 'config'));
  const owner = readlinkSync(join(folder, 'config', name!, 'chromium', 'SingletonLock'));
  // The lock is a link whose target joins the host's name and the process number. The last hyphen
  // is sought because the name may contain some: `my-host-4312` gives 4312.
  const browser = Number(owner.slice(owner.lastIndexOf('-') + 1));
  const browserCommand = () => commandLine(browser);
  expect(browserCommand()).toContain('chromium');
  // SIGKILL leaves the application no chance to end the browser itself.
  killed.child.kill('SIGKILL');
  await killed.ended;
  const next = launch();
  await next.says('shown');
  await expect.poll(browserCommand).toBe('');
});

/** What a process was started with; nothing once it has ended, even if nobody has noticed yet. */
function commandLine(pid: number): string {
  try {
    return readFileSync(`/proc/${pid}/cmdline`, 'utf8');
  } catch {
    return '';
  }
}
