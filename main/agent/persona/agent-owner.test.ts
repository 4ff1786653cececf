import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { newFolder } from '../../../bridge/shared/folder-fixture';
import { writeFileWhole } from '../../shell/write-file';
import * as gateway from '../gateway/gateway-process';
import { giveAgentTo } from '../give-agent';
import {
  getAgentWorkspaceDir,
  getDealFiles,
  getRoutinesFile,
  getTindralStateDir,
} from '../state-dir';
import { handOverAgent, isAgentOf } from './agent-owner';
import { applyOnboardingPrefs } from './persona-files';

const inUse = vi.hoisted(() => ({ path: '' }));
vi.mock('node:fs', async (importOriginal) => {
  const fs = await importOriginal<typeof import('node:fs')>();
  const renameSync: typeof fs.renameSync = (from, to) => {
    if (from === inUse.path) throw Object.assign(new Error('locked'), { code: 'EBUSY' });
    fs.renameSync(from, to);
  };
  return { ...fs, renameSync };
});

let home: string;
beforeEach(() => {
  home = newFolder('home');
  vi.stubEnv('HOME', home);
  vi.stubEnv('XDG_CONFIG_HOME', undefined);
});
afterEach(() => {
  vi.unstubAllEnvs();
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
  // The gateway may write until it has ended.
  vi.spyOn(gateway, 'stopAgent').mockImplementationOnce(async () => {
    writeFileSync(path('MEMORY.md'), 'Ada sells boats');
  });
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
  const deal = join(getDealFiles().sessions, 'session_1_a.json');
  const damaged = `${getDealFiles().outcomes}.damaged-1`;
  for (const file of [deal, damaged]) writeFileWhole(file, 'Ada’s customers');
  const others = join(getDealFiles().sessions, '../settings.json');
  writeFileWhole(others, 'the machine’s');

  expect(await giveAgentTo(ben)).toBe(true);
  expect(read('USER.md')).toContain('Ben');
  expect(read('USER.md') + read('SOUL.md')).not.toMatch(/Ada|Act Independently/);
  expect(readdirSync(inState('.')).sort()).toEqual(['agents', 'encryption-key', 'users']);
  for (const file of [path('MEMORY.md'), path('../sessions'), deal, damaged])
    expect(existsSync(file)).toBe(false);
  expect(existsSync(others)).toBe(true);

  await giveAgentTo(ada);
  expect(read('SOUL.md')).toContain('Act Independently');
  expect(read('MEMORY.md')).toBe('Ada sells boats');
  expect(read('../sessions/main.jsonl')).toBe('Ada asked');
  expect(read('auth-profiles.json')).not.toContain('sk-ant-ada');
  expect(readFileSync(getRoutinesFile(), 'utf8')).toBe('Ada at eight');
  for (const file of [deal, damaged]) expect(readFileSync(file, 'utf8')).toBe('Ada’s customers');
  expect(readFileSync(inState('links/phone'), 'utf8')).toBe('Ada’s phone');
  expect(readFileSync(inState('skills/user-1/SKILL.md'), 'utf8')).toBe('Ada’s skill');
});

test.each([
  ['the next user tries again', ben],
  ['the last user is back', ada],
  ['somebody else comes', { id: 'cleo', email: 'cleo@example.com' }],
])('an agent stuck half-way is nobody’s until it has moved: %s', async (_, user) => {
  await giveAgentTo(ada);
  writeFileSync(path('MEMORY.md'), 'Ada sells boats');
  writeFileWhole(inState('skills/user-1/SKILL.md'), 'Ada’s skill');
  await giveAgentTo(ben);
  writeFileWhole(inState('skills/user-2/SKILL.md'), 'Ben’s skill');
  await giveAgentTo(ada);

  // What was moved before it, in either direction, has another user's by its side then.
  for (const locked of [inState('skills'), inState('users/___ben/skills')]) {
    inUse.path = locked;
    await expect(giveAgentTo(ben)).rejects.toThrow('close other programs');
    expect(() => handOverAgent()).toThrow('close other programs');
    expect([isAgentOf(ada.id), isAgentOf(ben.id)]).toEqual([false, false]);
  }

  inUse.path = '';
  expect(await giveAgentTo(user)).toBe(true);
  expect(isAgentOf(user.id)).toBe(true);
  expect(existsSync(path('MEMORY.md'))).toBe(user === ada);
  await giveAgentTo(ben);
  expect(readdirSync(inState('skills'))).toEqual(['user-2']);
  await giveAgentTo(ada);
  expect(read('MEMORY.md')).toBe('Ada sells boats');
  expect(readdirSync(inState('skills'))).toEqual(['user-1']);
});

test('what a hand-over left behind comes back, also when a full disk had no room to note it', async () => {
  await giveAgentTo(ada);
  writeFileWhole(inState(`users/${ada.id}/skills/user-1/SKILL.md`), 'Ada’s skill');
  await giveAgentTo(ada);
  expect(readdirSync(inState('skills'))).toEqual(['user-1']);
});

test('an agent whose folder lies elsewhere is set aside all the same', async () => {
  const elsewhere = join(home, 'large-disk');
  mkdirSync(elsewhere);
  mkdirSync(getTindralStateDir());
  symlinkSync(elsewhere, inState('agents'));
  await giveAgentTo(ada);
  writeFileSync(path('MEMORY.md'), 'Ada sells boats');
  await giveAgentTo(ben);
  expect(existsSync(path('MEMORY.md'))).toBe(false);
  await giveAgentTo(ada);
  expect(read('MEMORY.md')).toBe('Ada sells boats');
  expect(readdirSync(elsewhere)).toEqual(['main']);
});

test('files of which nobody knows whose they are do not name their user any more', async () => {
  mkdirSync(getAgentWorkspaceDir(), { recursive: true });
  writeFileSync(path('USER.md'), 'Cleo');
  writeFileSync(path('.bootstrap-meta.json'), '{"dataHash": "old"}');
  await giveAgentTo(ada);
  expect(read('USER.md')).not.toContain('Cleo');
});
