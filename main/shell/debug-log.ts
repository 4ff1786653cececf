import {
  appendFileSync,
  closeSync,
  constants,
  fchmodSync,
  fstatSync,
  ftruncateSync,
  openSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

// Other users can write to the temporary folder: never follow a link they left there, nor wait for
// the reader of a pipe, and let only this user read a log that holds what was said in chats.
const flags =
  constants.O_APPEND |
  constants.O_CREAT |
  constants.O_WRONLY |
  (constants.O_NOFOLLOW ?? 0) |
  (constants.O_NONBLOCK ?? 0);

/** Some hours of work. A log that has grown beyond it begins anew. */
const MAX_BYTES = 10_000_000;

/** Writes one line with its time to the console and to the debug log. Never fails its caller. */
export function debugLog(message: string): void {
  console.log(message);
  traceLog(message);
}

/** Writes to the debug log alone: for lines that come by the dozen or quote what was said. */
export function traceLog(message: string): void {
  try {
    const file = openSync(join(tmpdir(), 'tindral-debug.log'), flags, 0o600);
    try {
      fchmodSync(file, 0o600);
      if (fstatSync(file).size > MAX_BYTES) ftruncateSync(file);
      appendFileSync(file, `[${new Date().toISOString()}] ${message}\n`);
    } finally {
      closeSync(file);
    }
  } catch {
    // Diagnostics only.
  }
}
