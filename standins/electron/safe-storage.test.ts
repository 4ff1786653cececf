/*
 * Checks that a secret survives the round trip, that its key file is closed to other users, and
 * that a changed byte is noticed. It works in a fresh data folder, on real files.
 */
import { statSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { newFolder } from '../../bridge/shared/folder-fixture';
import { app, safeStorage } from './index';

const folder = newFolder('electron-stand-in');

test("keeps secrets under a key that is the user's alone, and notices a change", () => {
  // Must come before the first encryption, which makes the key in the data folder.
  app.setPath('userData', folder);
  const secret = safeStorage.encryptString('tökèn');
  expect(secret.includes('tökèn')).toBe(false);
  expect(safeStorage.decryptString(secret)).toBe('tökèn');
  // The mask drops the file type from the mode and leaves the permissions: read and write for the
  // owner.
  expect(statSync(join(folder, 'stored-secrets.key')).mode & 0o777).toBe(0o600);
  // Flips one bit of the last byte, which is ciphertext, so the authentication tag no longer fits.
  secret[secret.length - 1]! ^= 1;
  expect(() => safeStorage.decryptString(secret)).toThrow('Error while decrypting');
});
