import { randomBytes } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';

/**
 * The key with which the application keeps its secrets where the desktop has no key ring. Made at the
 * first start; only this user can read it.
 */
export function encryptionKey(file = join(homedir(), '.tindral', 'encryption-key')) {
  const stored = existsSync(file) ? readFileSync(file, 'utf8').trim() : '';
  if (stored) return stored;
  const key = randomBytes(32).toString('hex');
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
  rmSync(file, { force: true });
  writeFileSync(file, key, { mode: 0o600, flush: true });
  return key;
}
