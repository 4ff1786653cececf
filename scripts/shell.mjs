import { spawn, spawnSync } from 'node:child_process';
import {
  existsSync,
  mkdirSync,
  openSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { fail, root, say, tryBrowser } from './setup.mjs';

/** @typedef {{ command: string, args: string[] }} Shell */
/** @typedef {{ problem: string, remedy?: string }} Lack why a shell can't be had */
/** @typedef {'electron' | 'chromium'} ShellName */

/**
 * The command that runs the application: Electron's own executable where it can be had, else the
 * stand-in on this machine's Chromium. Each keeps what the page stores in a place of its own in the
 * data folder, so whoever has begun with one stays with it.
 * @returns {Shell}
 */
export function chooseShell(/** @type {string} */ folder, find = { electron, chromium }) {
  const isForced = process.env.TINDRAL_SHELL === 'chromium';
  const noted = notedShell(folder);
  const kept = noted ?? lastToWrite(folder);
  const wanted = isForced ? 'chromium' : (kept ?? 'electron');
  let taken = wanted;
  let shell = find[wanted]();
  if ('problem' in shell && !isForced) {
    const { problem, remedy } = shell;
    taken = wanted === 'electron' ? 'chromium' : 'electron';
    shell = find[taken]();
    if ('problem' in shell) shell.problem = `${problem}\n${remedy ?? ''}\n${shell.problem}`;
    else say(`${problem} Windows open with ${NAMES[taken]} instead.`);
    if (kept && remedy) say(remedy);
  }
  if ('problem' in shell) fail(shell.problem);
  if (!noted) keepShell(folder, kept ?? taken);
  if (kept && kept !== taken)
    say(
      `Your sign-in and conversations are kept with ${NAMES[kept]}: you see them when windows open with it.`,
    );
  return shell;
}

const NAMES = { electron: 'Electron', chromium: 'Chromium' };

/** @returns {Shell | Lack} */
function chromium() {
  const problem = tryBrowser();
  return problem ? { problem } : standInShell();
}

/** @returns {Shell | Lack} */
function electron() {
  const executable = installedElectron() ?? downloadElectron();
  if (typeof executable !== 'string') return executable;
  const isRoot = process.getuid?.() === 0;
  if (!isRoot && !canSandbox(executable)) {
    const helper = JSON.stringify(sandboxHelper(executable));
    return {
      problem: 'This system lets Electron make no sandbox.',
      remedy: `To allow it: sudo chown root ${helper} && sudo chmod 4755 ${helper}`,
    };
  }
  // The application's folder is the first argument, where the application looks for it.
  const args = [root];
  // Chromium refuses to run its sandbox as root.
  if (isRoot) args.push('--no-sandbox');
  // Wayland lets no window choose its place. The platform is chosen before our script runs.
  if (process.platform === 'linux' && process.env.DISPLAY) args.push('--ozone-platform=x11');
  return { command: executable, args };
}

/** The folder in which the application keeps this user's data. */
export async function dataFolder() {
  const paths = await import(pathToFileURL(join(root, 'dist/standins/electron/paths.js')).href);
  return paths.userData();
}

/** @returns {ShellName | undefined} the shell that holds what the page has stored */
function notedShell(/** @type {string} */ folder) {
  const file = join(folder, 'shell');
  const noted = existsSync(file) ? readFileSync(file, 'utf8') : '';
  if (noted === 'electron' || noted === 'chromium') return noted;
}

/** @returns {ShellName | undefined} the same, of a folder from before it was noted */
function lastToWrite(/** @type {string} */ folder) {
  const wroteAt = (/** @type {string} */ profile) =>
    statSync(join(folder, profile, 'Local Storage/leveldb'), { throwIfNoEntry: false })?.mtimeMs ??
    0;
  const times = { electron: wroteAt('.'), chromium: wroteAt('chromium/Default') };
  if (times.electron || times.chromium)
    return times.electron > times.chromium ? 'electron' : 'chromium';
}

function keepShell(/** @type {string} */ folder, /** @type {ShellName} */ name) {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  writeFileSync(join(folder, 'shell'), name);
}

/** Beside Electron's executable. It makes the sandbox where ordinary programs may not. */
const sandboxHelper = (/** @type {string} */ electron) => join(dirname(electron), 'chrome-sandbox');

/** Whether Electron can shut its pages in. On newer Ubuntus it ends at once where it can't. */
export function canSandbox(
  /** @type {string} */ electron,
  restriction = '/proc/sys/kernel/apparmor_restrict_unprivileged_userns',
) {
  if (!existsSync(restriction) || readFileSync(restriction, 'utf8').trim() !== '1') return true;
  const helper = statSync(sandboxHelper(electron), { throwIfNoEntry: false });
  return helper?.uid === 0 && (helper.mode & 0o7777) === 0o4755;
}

/** The command that runs an application, ours unless told otherwise, on Chromium. */
export function standInShell(application = join(root, 'dist/main/index.js')) {
  const register = join(root, 'dist/standins/electron/register.js');
  return { command: process.execPath, args: ['--import', register, application] };
}

/** Makes a virtual screen when there is none; it ends with this process. */
export async function ensureDisplay() {
  const display = await import(pathToFileURL(join(root, 'dist/standins/electron/display.js')).href);
  await display.ensureDisplay();
}

const electronFolder = join(root, 'node_modules/electron');

/** @returns {string | undefined} */
function installedElectron() {
  const pathFile = join(electronFolder, 'path.txt');
  if (!existsSync(pathFile)) return undefined;
  const executable = join(electronFolder, 'dist', readFileSync(pathFile, 'utf8'));
  return existsSync(executable) ? executable : undefined;
}

/** @returns {string | Lack} */
function downloadElectron() {
  say('Downloading Electron…');
  const { stderr } = spawnSync(process.execPath, ['install.js'], {
    cwd: electronFolder,
    stdio: ['ignore', 'ignore', 'pipe'],
    encoding: 'utf8',
    timeout: 300_000,
  });
  // It says nothing when it was ended for taking too long.
  const why = lastMessage(stderr) ?? 'it takes too long';
  return installedElectron() ?? { problem: `Electron can’t be downloaded here (${why}).` };
}

/** The last line of a program's errors that says something: no place in its code. */
export const lastMessage = (/** @type {string} */ errors) =>
  errors.split('\n').findLast((line) => /^\S.*\w/.test(line) && !line.startsWith('Node.js v'));

/** Where the application's own lines go, so that the terminal stays readable. */
const logFile = join(homedir(), '.tindral', 'desktop.log');

/**
 * @param {{ command: string, args: string[] }} shell
 * @param {{ env: NodeJS.ProcessEnv, showLog: boolean }} options
 */
export function launch({ command, args }, { env, showLog }) {
  // Terminals of programs that are built on Electron set it; ours would start as a plain Node.
  const { ELECTRON_RUN_AS_NODE: _, ...ownEnv } = env;
  mkdirSync(dirname(logFile), { recursive: true, mode: 0o700 });
  const size = statSync(logFile, { throwIfNoEntry: false })?.size ?? 0;
  if (size > 10_000_000) rmSync(logFile);
  // A second launch, which only reports to the first, must not take its log away.
  const output = showLog ? 'inherit' : openSync(logFile, 'a', 0o600);
  const application = spawn(command, args, {
    cwd: root,
    stdio: ['ignore', output, output],
    env: ownEnv,
    // A Ctrl+C reaches every process of the terminal, some of them twice, and the second signal would
    // end the application in the middle of its quitting. Away from the terminal it gets ours alone.
    detached: process.platform !== 'win32',
  });
  const quit = (/** @type {NodeJS.Signals} */ signal) => {
    // Windows knows no signals, only a sudden end: closing the window quits the application.
    if (process.platform === 'win32') spawnSync('taskkill', ['/pid', String(application.pid)]);
    else application.kill(signal);
  };
  let lastSignal = 0;
  for (const signal of /** @type {const} */ (['SIGINT', 'SIGTERM', 'SIGHUP'])) {
    process.on(signal, () => {
      if (Date.now() - lastSignal > 1000) quit(signal);
      lastSignal = Date.now();
    });
  }
  return application;
}

/** The end of the log, for whoever must find out why the application ended. */
export function lastLines(count = 20) {
  return readFileSync(logFile, 'utf8').trimEnd().split('\n').slice(-count).join('\n');
}
