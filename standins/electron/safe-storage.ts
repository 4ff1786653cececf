/*
 * Encrypts text for the application with AES-256-GCM under a key kept in a file of the data
 * folder. The key is read at each use and made at the first. Each result carries all that
 * decryption needs besides the key: two bytes of version, twelve of nonce, sixteen of tag, then
 * the ciphertext. Both methods must agree on these offsets.
 */
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { linkSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { SafeStorage } from 'electron';
import { userData } from './paths';
import { strict } from './strict';

const algorithm = 'aes-256-gcm';
const version = Buffer.from('v1');

export const safeStorage = strict<SafeStorage>('safeStorage', {
  isEncryptionAvailable: () => true,
  encryptString(text: string): Buffer {
    // New for each text: GCM loses its protection when a nonce is used twice with one key.
    const nonce = randomBytes(12);
    const cipher = createCipheriv(algorithm, key(), nonce);
    const secret = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
    // The tag exists only after `final()`, hence the earlier line. `tökèn` is 7 bytes in UTF-8, so
    // its result has 2 + 12 + 16 + 7 = 37.
    return Buffer.concat([version, nonce, cipher.getAuthTag(), secret]);
  },
  decryptString(data: Buffer): string {
    const encrypted = Buffer.from(data);
    try {
      if (!encrypted.subarray(0, 2).equals(version)) throw new Error('Unknown form');
      const decipher = createDecipheriv(algorithm, key(), encrypted.subarray(2, 14));
      decipher.setAuthTag(encrypted.subarray(14, 30));
      // `final` throws when the tag doesn't fit, so text from altered data never reaches the
      // caller.
      return decipher.update(encrypted.subarray(30), undefined, 'utf8') + decipher.final('utf8');
    } catch {
      // One message for every failure, whether an unknown version, a wrong tag or an unreadable
      // key.
      throw new Error(
        'Error while decrypting the ciphertext provided to safeStorage.decryptString.',
      );
    }
  },
});

/** The key that a desktop's key ring would hold: a file that only this user can read. */
function key(): Buffer {
  const path = join(userData(), 'stored-secrets.key');
  try {
    return readFileSync(path);
  } catch (error) {
    // Only a missing file leads to a new key; other failures go to the caller.
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
  }
  mkdirSync(userData(), { recursive: true, mode: 0o700 });
  // Linked into place whole: a key that another process makes at the same moment stands.
  const draft = `${path}.${process.pid}`;
  // 32 bytes are what AES-256 takes. They are flushed before the link gives them their final name.
  writeFileSync(draft, randomBytes(32), { mode: 0o600, flush: true });
  try {
    // Unlike a rename, a link fails when the name is taken, so it can't replace a key that is
    // already in use.
    linkSync(draft, path);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
  } finally {
    rmSync(draft, { force: true });
  }
  // Read back rather than taken from memory: whoever lost the race must use the winner's key.
  return readFileSync(path);
}
