import { chmodSync, chownSync, mkdtempSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { encryptionKey } from './encryption-key.mjs';
import { canSandbox } from './shell.mjs';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'start-'));
});

test('without a key ring the secrets have a key of their own, the same at every start', () => {
  const file = join(folder, 'state', 'encryption-key');
  const key = encryptionKey(file);
  expect(key).toMatch(/^[0-9a-f]{64}$/);
  expect(encryptionKey(file)).toBe(key);
  expect(statSync(file).mode & 0o777).toBe(0o600);
});

test('where the system restricts sandboxes, Electron needs its helper as the system wants it', () => {
  const electron = join(folder, 'electron');
  const restriction = join(folder, 'restriction');
  const helper = join(folder, 'chrome-sandbox');
  expect(canSandbox(electron, restriction)).toBe(true);
  writeFileSync(restriction, '1\n');
  expect(canSandbox(electron, restriction)).toBe(false);
  writeFileSync(helper, '');
  chmodSync(helper, 0o755);
  expect(canSandbox(electron, restriction)).toBe(false);
  if (process.getuid?.() !== 0) return;
  chmodSync(helper, 0o4755);
  expect(canSandbox(electron, restriction)).toBe(true);
  chownSync(helper, 1000, 1000);
  expect(canSandbox(electron, restriction)).toBe(false);
});
