import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { writeFileWhole } from '../../shell/write-file';
import { getAgentWorkspaceDir, getRoutinesFile } from '../state-dir';
import { giveAgentTo } from './agent-owner';
import { applyOnboardingPrefs } from './persona-files';

let home: string;
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'home-'));
  vi.stubEnv('HOME', home);
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(home, { recursive: true });
});

const ada = { id: 'ada-1', email: 'ada@example.com', firstName: 'Ada' };
const ben = { id: '../ben', email: 'ben@example.com', firstName: 'Ben' };
const path = (name: string) => join(getAgentWorkspaceDir(), name);
const read = (name: string) => readFileSync(path(name), 'utf8');

test('the next user gets an agent that knows nothing of the last, who finds theirs again', async () => {
  expect(await giveAgentTo(ada)).toBe(true);
  expect(await giveAgentTo(ada)).toBe(false);
  applyOnboardingPrefs(getAgentWorkspaceDir(), { name: 'Ada', autonomyLevel: 'independent' });
  writeFileSync(path('MEMORY.md'), 'Ada sells boats');
  writeFileSync(path('auth-profiles.json'), '{}');
  mkdirSync(path('../sessions'));
  writeFileSync(path('../sessions/main.jsonl'), 'Ada asked');
  writeFileWhole(getRoutinesFile(), 'Ada at eight');

  expect(await giveAgentTo(ben)).toBe(true);
  expect(read('USER.md')).toContain('Ben');
  expect(read('USER.md') + read('SOUL.md')).not.toMatch(/Ada|Act Independently/);
  expect(existsSync(path('MEMORY.md'))).toBe(false);
  expect(existsSync(path('../sessions'))).toBe(false);
  expect(existsSync(getRoutinesFile())).toBe(false);
  expect(read('auth-profiles.json')).toBe('{}');

  await giveAgentTo(ada);
  expect(read('SOUL.md')).toContain('Act Independently');
  expect(read('MEMORY.md')).toBe('Ada sells boats');
  expect(read('../sessions/main.jsonl')).toBe('Ada asked');
  expect(readFileSync(getRoutinesFile(), 'utf8')).toBe('Ada at eight');
});

test('files of which nobody knows whose they are do not name their user any more', async () => {
  mkdirSync(getAgentWorkspaceDir(), { recursive: true });
  writeFileSync(path('USER.md'), 'Cleo');
  writeFileSync(path('.bootstrap-meta.json'), '{"dataHash": "old"}');
  await giveAgentTo(ada);
  expect(read('USER.md')).not.toContain('Cleo');
});
