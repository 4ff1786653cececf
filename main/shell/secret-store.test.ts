import { readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { newFolder } from '../../bridge/shared/folder-fixture';
import { SecretStore, type SystemEncryption } from './secret-store';

let path: string;
beforeEach(() => {
  path = join(newFolder('secrets'), 'store.json');
  vi.stubEnv('TINDRAL_ENCRYPTION_KEY', 'a key of the environment');
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(join(path, '..'), { recursive: true });
});

const system = (available: boolean): SystemEncryption => ({
  isEncryptionAvailable: () => available,
  encryptString: (text) => Buffer.from(text).reverse(),
  decryptString: (data) => Buffer.from(data).reverse().toString(),
});

test('without the system the whole file is encrypted with the key of the environment', () => {
  new SecretStore(path, system(false)).set({ rawKey: 'sk-secret', enabled: true });
  expect(readFileSync(path, 'utf8')).not.toMatch(/sk-secret|rawKey/);
  expect(statSync(path).mode & 0o777).toBe(0o600);
  expect(new SecretStore(path, system(false)).get('rawKey')).toBe('sk-secret');

  vi.stubEnv('TINDRAL_ENCRYPTION_KEY', 'another key');
  expect(() => new SecretStore(path, system(false)).get('rawKey')).toThrow();
});

test('plain secrets stay encrypted when the system learns to encrypt', () => {
  new SecretStore(path, system(false)).set({ rawKey: 'sk-secret' });
  const store = new SecretStore(path, system(true));
  expect(store.get('rawKey')).toBe('sk-secret');
  store.set({ enabled: false });
  expect(readFileSync(path, 'utf8')).not.toContain('sk-secret');
});

test('a damaged file is told of, and replaced by the next change', () => {
  writeFileSync(path, '{"half');
  const store = new SecretStore(path, system(true));
  expect(() => store.get('session')).toThrow();
  store.set({ session: 'new' });
  expect(new SecretStore(path, system(true)).get('session')).toBe('new');
});
