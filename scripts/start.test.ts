/*
 * Tests the start-up helpers against real files and child processes: the encryption key, the lock
 * that puts set-ups in turn, the package check, the sandbox check and the choice between Electron
 * and Chromium. beforeEach puts a new folder into the shared variable, and the tests hand it to
 * the helpers as their place for state, so one test doesn't meet the files of another. Where a
 * helper depends on its surroundings, a test builds them: a false npm on the PATH, a home that is
 * a file, or a finder that has no Electron.
 */
import { spawnSync } from 'node:child_process';
import {
  appendFileSync,
  chmodSync,
  chownSync,
  copyFileSync,
  existsSync,
  mkdirSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { beforeEach, expect, test, vi } from 'vitest';
import { newFolder } from '../bridge/shared/folder-fixture';
import { encryptionKey } from './encryption-key.mjs';
import { inTurn, root } from './setup.mjs';
import { canSandbox, chooseShell, lastMessage } from './shell.mjs';

let folder: string;
beforeEach(() => {
  folder = newFolder('start');
});

test('without a key ring the secrets have a key of their own, the same at every start', () => {
  const file = join(folder, 'state', 'encryption-key');
  const key = encryptionKey(file);
  expect(key).toMatch(/^[0-9a-f]{64}$/);
  expect(encryptionKey(file)).toBe(key);
  expect(statSync(file).mode & 0o777).toBe(0o600);
});

test('two commands set up one after the other, and one that was killed holds up nobody', async () => {
  const lock = join(folder, 'lock');
  // spawnSync returns after the child has ended, so the lock names a process that is gone, as
  // after a kill.
  const killed = spawnSync(process.execPath, ['-e', '']);
  writeFileSync(lock, String(killed.pid));
  const steps: string[] = [];
  const setUp = (name: string) =>
    inTurn(async () => {
      steps.push(`${name} begins`);
      // The pause leaves time for the other set-up to step in between if the lock didn't hold it
      // back.
      await setTimeout(50);
      steps.push(`${name} ends`);
    }, lock);
  await Promise.all([setUp('one'), setUp('two')]);
  // Either may go first, so the order is read from steps 0 and 2. Steps by one, one, two, two
  // pass; one, two, one, two would give "one" twice and fail the comparison below.
  const [first, , second] = steps.map((step) => step.split(' ')[0]);
  expect(steps).toEqual([first, second].flatMap((name) => [`${name} begins`, `${name} ends`]));
  expect(existsSync(lock)).toBe(false);
});

test('packages that npm did not install, whatever it says, are installed by the next start', () => {
  mkdirSync(join(folder, 'scripts'));
  mkdirSync(join(folder, 'node_modules'));
  for (const file of ['package.json', 'package-lock.json', 'scripts/setup.mjs']) {
    copyFileSync(join(root, file), join(folder, file));
  }
  // Puts a shell script named npm first on the PATH and runs ensurePackages in a new process, so
  // only files carry over from one call to the next. The answer is the exit status.
  const start = (npm: string) => {
    writeFileSync(join(folder, 'npm'), `#!/bin/sh\n${npm}\n`, { mode: 0o755 });
    const code = 'import("./scripts/setup.mjs").then((setup) => setup.ensurePackages())';
    const env = { ...process.env, PATH: `${folder}:${process.env.PATH}` };
    return spawnSync(process.execPath, ['-e', code], { cwd: folder, env }).status;
  };
  // npm reports success here but leaves no node_modules/.package-lock.json, and that fails the
  // start.
  expect(start('exit 0')).toBe(1);
  expect(start('touch node_modules/.package-lock.json')).toBe(0);
  // The file from the step before is still there, so an npm that would fail doesn't matter.
  expect(start('exit 1')).toBe(0);
  // An update brings other packages.
  appendFileSync(join(folder, 'package-lock.json'), '\n');
  expect(start('exit 1')).toBe(1);
  expect(start('exit 0')).toBe(0);
  // Without npm's own record, packages count as missing again, although package-lock.json hasn't
  // changed since the last good start.
  rmSync(join(folder, 'node_modules/.package-lock.json'));
  expect(start('exit 1')).toBe(1);
});

test('a start that can keep nothing says so in a sentence', () => {
  // The home is a plain file, so no folder can be made below it.
  const home = join(folder, 'taken');
  writeFileSync(home, '');
  const env = { ...process.env, HOME: home, USERPROFILE: home, XDG_CONFIG_HOME: '', APPDATA: home };
  const { stderr } = spawnSync(process.execPath, ['scripts/start.mjs'], { env, encoding: 'utf8' });
  // The pattern covers the whole output and the dot matches no line break, so a stack trace around
  // the sentence would fail.
  expect(stderr).toMatch(/^\/.+ can’t be written\. Allow that, then start again\.\n$/);
});

test('where the system restricts sandboxes, Electron needs its helper as the system wants it', () => {
  const electron = join(folder, 'electron');
  const restriction = join(folder, 'restriction');
  const helper = join(folder, 'chrome-sandbox');
  expect(canSandbox(electron, restriction)).toBe(true);
  writeFileSync(restriction, '1\n');
  expect(canSandbox(electron, restriction)).toBe(false);
  writeFileSync(helper, '');
  chmodSync(helper, 0o755);
  expect(canSandbox(electron, restriction)).toBe(false);
  // What follows needs a helper that belongs to root, and only root creates such a file. Other
  // users, and systems without getuid, stop here.
  if (process.getuid?.() !== 0) return;
  // The leading 4 is the set-user-ID bit: the helper then runs with the rights of its owner.
  chmodSync(helper, 0o4755);
  expect(canSandbox(electron, restriction)).toBe(true);
  chownSync(helper, 1000, 1000);
  expect(canSandbox(electron, restriction)).toBe(false);
});

/**
 * toBe compares identity, so the finders and the expected columns must share these very objects.
 */
const electron = { command: 'electron', args: [] };
const chromium = { command: 'node', args: [] };
const away = { problem: 'It can’t be had.' };
// The columns are the test's name, what earlier starts left, words of the message, the choice now
// and the choice once Electron can be had.
test.each([
  ['the first start takes Electron', {}, '', electron, electron],
  [
    'whoever began with Chromium stays with it when Electron comes',
    { electron: away },
    'It can’t be had. Windows open with Chromium instead.',
    chromium,
    chromium,
  ],
  ['so do those of earlier days', { stored: ['chromium/Default'] }, '', chromium, chromium],
  ['what is noted counts', { noted: 'chromium', stored: ['.'] }, '', chromium, chromium],
  [
    'the other one is taken in need, with a word',
    { noted: 'electron', electron: away },
    'conversations are kept with Electron',
    chromium,
    electron,
  ],
  [
    'and leaves those of earlier days where they began',
    { stored: ['.'], electron: away },
    'conversations are kept with Electron',
    chromium,
    electron,
  ],
])('%s', (_name, { noted, stored = [], ...lacking }: Past, words, now, later) => {
  // scripts/test.mjs runs the tests with this variable set to chromium, so it is replaced here.
  vi.stubEnv('TINDRAL_SHELL', '');
  const said = vi.spyOn(console, 'log').mockReturnValue();
  if (noted) writeFileSync(join(folder, 'shell'), noted);
  for (const profile of stored)
    mkdirSync(join(folder, profile, 'Local Storage/leveldb'), { recursive: true });
  const find = { electron: () => lacking.electron ?? electron, chromium: () => chromium };
  expect(chooseShell(folder, find)).toBe(now);
  expect(said.mock.lastCall?.[0] ?? '').toContain(words);
  said.mockRestore();
  // Leaves the storage that a run with the chosen shell would leave, then chooses again. After a
  // note of electron and one start with Chromium in need, both have storage, and Electron must
  // still win.
  const profile = now === electron ? '.' : 'chromium/Default';
  mkdirSync(join(folder, profile, 'Local Storage/leveldb'), { recursive: true });
  expect(chooseShell(folder, { ...find, electron: () => electron })).toBe(later);
});

/**
 * What a row starts from: the text of the note, the profile folders that hold storage, and what
 * the search for Electron finds if not Electron.
 */
interface Past {
  noted?: string;
  stored?: string[];
  electron?: typeof away;
}

test('the reason of a failed download is its message, not a place in the code', () => {
  // The wanted line is neither the first nor the last: a warning stands before it and a stack
  // frame after it.
  const errors = 'warning: slow\nRequestError: getaddrinfo ENOTFOUND host\n    at x (y.js:1:2)\n';
  expect(lastMessage(errors)).toBe('RequestError: getaddrinfo ENOTFOUND host');
});
