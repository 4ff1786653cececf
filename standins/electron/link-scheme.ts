/*
 * Writes a desktop entry whose command starts this program with the link as its last argument,
 * then has xdg-mime make it the scheme's default. True means the entry was written; xdg-mime isn't
 * waited for.
 */
import { spawn } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';

/** Makes a launch of this application the desktop's way to open links of a scheme. */
export function registerLinkScheme(
  scheme: string,
  name: string,
  path = process.execPath,
  args = process.argv.slice(1, 2),
): boolean {
  if (process.platform !== 'linux') return false;
  const data = process.env.XDG_DATA_HOME || join(process.env.HOME || homedir(), '.local', 'share');
  const entry = `${scheme}-links.desktop`;
  const command = [path, ...process.execArgv, ...args].map(quote).join(' ');
  const lines = [
    '[Desktop Entry]',
    'Type=Application',
    `Name=${name}`,
    `Exec=${command} %u`,
    'NoDisplay=true',
    `MimeType=x-scheme-handler/${scheme};`,
  ];
  try {
    mkdirSync(join(data, 'applications'), { recursive: true });
    writeFileSync(join(data, 'applications', entry), `${lines.join('\n')}\n`);
  } catch {
    return false;
  }
  const setDefault = ['default', entry, `x-scheme-handler/${scheme}`];
  // Without the listener, a missing xdg-mime would throw here as an unhandled error event.
  spawn('xdg-mime', setDefault, { stdio: 'ignore' })
    .on('error', () => {})
    .unref();
  return true;
}

/**
 * One pass escapes, so added backslashes stay single; `%` starts a field code, so `50%` becomes
 * `"50%%"`.
 */
const quote = (text: string) => `"${text.replace(/[\\"`$]/g, '\\$&').replaceAll('%', '%%')}"`;
