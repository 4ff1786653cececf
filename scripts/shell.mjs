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
import { ensureBrowser, root, say } from './setup.mjs';

/**
 * The command that runs the application: Electron's own executable where it can be had, else the
 * stand-in on this machine's Chromium.
 * @returns {{ command: string, args: string[] }}
 */
export function chooseShell() {
  const electron = process.env.TINDRAL_SHELL === 'chromium' ? undefined : electronExecutable();
  const isRoot = process.getuid?.() === 0;
  if (electron && !isRoot && !canSandbox(electron)) {
    say('This system lets Electron make no sandbox: windows open with Chromium instead.');
    const helper = JSON.stringify(sandboxHelper(electron));
    say(`To allow it: sudo chown root ${helper} && sudo chmod 4755 ${helper}`);
  } else if (electron) {
    // Chromium refuses to run its sandbox as root. The application's folder is the first argument,
    // where the application looks for it.
    const args = isRoot ? [root, '--no-sandbox'] : [root];
    return { command: electron, args };
  }
  ensureBrowser();
  return standInShell();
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

/** @returns {string | undefined} */
function electronExecutable() {
  const electron = join(root, 'node_modules/electron');
  const pathFile = join(electron, 'path.txt');
  const failed = join(electron, '.download-failed');
  const failedAt = statSync(failed, { throwIfNoEntry: false })?.mtimeMs ?? 0;
  // A network that was away today may be there tomorrow.
  if (!existsSync(pathFile) && Date.now() - failedAt > 86_400_000) {
    say('Downloading Electron…');
    const { status } = spawnSync(process.execPath, ['install.js'], {
      cwd: electron,
      stdio: 'ignore',
      timeout: 300_000,
    });
    if (status !== 0) {
      say('Electron can’t be downloaded here: windows open with Chromium instead.');
      writeFileSync(failed, '');
    }
  }
  if (!existsSync(pathFile)) return undefined;
  const executable = join(electron, 'dist', readFileSync(pathFile, 'utf8'));
  return existsSync(executable) ? executable : undefined;
}

/** Where the application's own lines go, so that the terminal stays readable. */
const logFile = join(homedir(), '.tindral', 'desktop.log');

/**
 * @param {{ command: string, args: string[] }} shell
 * @param {{ env: NodeJS.ProcessEnv, showLog: boolean }} options
 */
export function launch({ command, args }, { env, showLog }) {
  mkdirSync(dirname(logFile), { recursive: true, mode: 0o700 });
  const size = statSync(logFile, { throwIfNoEntry: false })?.size ?? 0;
  if (size > 10_000_000) rmSync(logFile);
  // A second launch, which only reports to the first, must not take its log away.
  const output = showLog ? 'inherit' : openSync(logFile, 'a', 0o600);
  const application = spawn(command, args, {
    cwd: root,
    stdio: ['ignore', output, output],
    env,
    // A Ctrl+C reaches every process of the terminal, some of them twice, and the second signal would
    // end the application in the middle of its quitting. Away from the terminal it gets ours alone.
    detached: process.platform !== 'win32',
  });
  let lastSignal = 0;
  for (const signal of /** @type {const} */ (['SIGINT', 'SIGTERM', 'SIGHUP'])) {
    process.on(signal, () => {
      if (Date.now() - lastSignal > 1000) application.kill(signal);
      lastSignal = Date.now();
    });
  }
  return application;
}

/** The end of the log, for whoever must find out why the application ended. */
export function lastLines(count = 20) {
  return readFileSync(logFile, 'utf8').trimEnd().split('\n').slice(-count).join('\n');
}
