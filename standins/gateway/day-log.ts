import { appendFileSync, constants, mkdirSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

const folder = process.platform === 'win32' ? join(tmpdir(), 'moltbot') : '/tmp/moltbot';

// Every user can write into the folder: never follow a link that another one left there.
const { O_APPEND, O_CREAT, O_WRONLY, O_NOFOLLOW = 0 } = constants;
const flag = (O_APPEND | O_CREAT | O_WRONLY | O_NOFOLLOW) as unknown as string;

/** Adds a line to the day's log, which the desktop application watches. */
export function dayLog(message: string): void {
  const time = new Date().toISOString();
  try {
    mkdirSync(folder, { recursive: true });
    const file = join(folder, `moltbot-${time.slice(0, 10)}.log`);
    appendFileSync(file, `${JSON.stringify({ 1: message, time })}\n`, { flag, mode: 0o600 });
  } catch {
    // Another user's folder, or a full disk: the agent works without its log.
  }
}
