import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { writeFileWhole } from '../../shell/write-file';
import { getAgentWorkspaceDir, getRoutinesFile, getTindralStateDir } from '../state-dir';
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
const inState = (name: string) => join(getTindralStateDir(), name);
const read = (name: string) => readFileSync(path(name), 'utf8');

test('the next user gets an agent that knows nothing of the last, who finds theirs again', async () => {
  expect(await giveAgentTo(ada)).toBe(true);
  expect(await giveAgentTo(ada)).toBe(false);
  applyOnboardingPrefs(getAgentWorkspaceDir(), { name: 'Ada', autonomyLevel: 'independent' });
  writeFileSync(path('MEMORY.md'), 'Ada sells boats');
  const profile = { key: 'sk-ant-ada' };
  writeFileSync(
    path('auth-profiles.json'),
    JSON.stringify({ profiles: { 'tindral:default': profile } }),
  );
  mkdirSync(path('../sessions'));
  writeFileSync(path('../sessions/main.jsonl'), 'Ada asked');
  writeFileWhole(getRoutinesFile(), 'Ada at eight');
  // The gateway says nowhere how it names the folder of a linked phone.
  writeFileWhole(inState('links/phone'), 'Ada’s phone');
  writeFileWhole(inState('skills/user-1/SKILL.md'), 'Ada’s skill');
  writeFileWhole(inState('moltbot.json'), 'Ada’s friends may write');
  writeFileWhole(inState('encryption-key'), 'the machine’s');

  expect(await giveAgentTo(ben)).toBe(true);
  expect(read('USER.md')).toContain('Ben');
  expect(read('USER.md') + read('SOUL.md')).not.toMatch(/Ada|Act Independently/);
  expect(readdirSync(inState('.')).sort()).toEqual(['agents', 'encryption-key', 'users']);
  expect(existsSync(path('MEMORY.md'))).toBe(false);
  expect(existsSync(path('../sessions'))).toBe(false);

  await giveAgentTo(ada);
  expect(read('SOUL.md')).toContain('Act Independently');
  expect(read('MEMORY.md')).toBe('Ada sells boats');
  expect(read('../sessions/main.jsonl')).toBe('Ada asked');
  expect(read('auth-profiles.json')).not.toContain('sk-ant-ada');
  expect(readFileSync(getRoutinesFile(), 'utf8')).toBe('Ada at eight');
  expect(readFileSync(inState('links/phone'), 'utf8')).toBe('Ada’s phone');
  expect(readFileSync(inState('skills/user-1/SKILL.md'), 'utf8')).toBe('Ada’s skill');
});

test('a handing over that was cut short is finished the next time', async () => {
  await giveAgentTo(ada);
  writeFileSync(path('MEMORY.md'), 'Ada sells boats');
  writeFileWhole(inState('skills/user-1/SKILL.md'), 'Ada’s skill');
  await giveAgentTo(ben);
  await giveAgentTo(ada);
  // The skills had gone already, the rest had not.
  mkdirSync(inState('users/ada-1'), { recursive: true });
  renameSync(inState('skills'), inState('users/ada-1/skills'));
  expect(await giveAgentTo(ada)).toBe(true);
  expect(read('MEMORY.md')).toBe('Ada sells boats');
  expect(existsSync(inState('skills/user-1/SKILL.md'))).toBe(true);
});

test('files of which nobody knows whose they are do not name their user any more', async () => {
  mkdirSync(getAgentWorkspaceDir(), { recursive: true });
  writeFileSync(path('USER.md'), 'Cleo');
  writeFileSync(path('.bootstrap-meta.json'), '{"dataHash": "old"}');
  await giveAgentTo(ada);
  expect(read('USER.md')).not.toContain('Cleo');
});
