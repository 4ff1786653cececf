import { existsSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { newFolder } from '../../../bridge/shared/folder-fixture';
import { migrateLegacyGatewayAuth } from './legacy-credentials';

function workspaceWith(profiles: unknown) {
  const workspace = newFolder('workspace');
  const file = join(workspace, 'auth-profiles.json');
  writeFileSync(join(workspace, 'token'), 'old');
  writeFileSync(file, JSON.stringify(profiles));
  migrateLegacyGatewayAuth(workspace);
  expect(existsSync(join(workspace, 'token'))).toBe(false);
  return file;
}

test('a sign-in token and its cooldown leave the agent’s profile', () => {
  const file = workspaceWith({
    version: 1,
    profiles: { 'tindral:default': { key: 'eyJhbGciOi', type: 'api_key' }, other: { key: 'eyJ' } },
    usageStats: { 'tindral:default': { errorCount: 3 }, other: { errorCount: 1 } },
  });
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual({
    version: 1,
    profiles: {
      'tindral:default': { key: 'proxy:migrated', type: 'api_key' },
      other: { key: 'eyJ' },
    },
    usageStats: { other: { errorCount: 1 } },
  });
  expect(statSync(file).mode & 0o777).toBe(0o600);
});

test('a profile without either stays as it was written', () => {
  const content = { profiles: { 'tindral:default': { key: 'proxy:abc' } } };
  expect(readFileSync(workspaceWith(content), 'utf8')).toBe(JSON.stringify(content));
});
