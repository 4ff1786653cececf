import { spawn, spawnSync } from 'node:child_process';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { ensureBrowser, root, say } from './setup.mjs';

/**
 * The command that runs the application: Electron's own executable where it can be had, else the
 * stand-in on this machine's Chromium.
 * @returns {{ command: string, args: string[], standIn: boolean }}
 */
export function chooseShell() {
  const electron = process.env.TINDRAL_SHELL === 'chromium' ? undefined : electronExecutable();
  if (electron) {
    // Chromium refuses to run its sandbox as root.
    const args = process.getuid?.() === 0 ? ['--no-sandbox', root] : [root];
    return { command: electron, args, standIn: false };
  }
  ensureBrowser();
  const register = join(root, 'dist/standins/electron/register.js');
  return {
    command: process.execPath,
    args: ['--import', register, join(root, 'dist/main/index.js')],
    standIn: true,
  };
}

/** @returns {string | undefined} */
function electronExecutable() {
  const electron = join(root, 'node_modules/electron');
  const pathFile = join(electron, 'path.txt');
  const failed = join(electron, '.download-failed');
  if (!existsSync(pathFile) && !existsSync(failed)) {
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

/**
 * @param {{ command: string, args: string[] }} shell
 * @param {NodeJS.ProcessEnv} env
 * @param {string[]} [more] arguments for the application
 */
export function launch({ command, args }, env, more = []) {
  return spawn(command, [...args, ...more], { cwd: root, stdio: 'inherit', env });
}
