import { appendFileSync, mkdirSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

const folder = process.platform === 'win32' ? join(tmpdir(), 'moltbot') : '/tmp/moltbot';

/** Adds a line to the day's log, which the desktop application watches. */
export function dayLog(message: string): void {
  const time = new Date().toISOString();
  try {
    mkdirSync(folder, { recursive: true });
    const file = join(folder, `moltbot-${time.slice(0, 10)}.log`);
    appendFileSync(file, `${JSON.stringify({ 1: message, time })}\n`);
  } catch {
    // Another user's folder, or a full disk: the agent works without its log.
  }
}
