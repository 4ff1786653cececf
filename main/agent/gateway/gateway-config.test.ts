import { mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { newFolder } from '../../../bridge/shared/folder-fixture';
import type { AuthProxyHandle } from '../model-proxy/local-proxy';
import { editJsonFile } from '../state-file';
import {
  cleanupProxySecret,
  clearAuthProfileCooldown,
  clearSkillsSnapshot,
  ensureHeartbeatDisabled,
  type OwnKey,
  readMoltbotConfig,
  updateSessionKey,
  writeBrowserConfig,
  writeGatewayAuthConfig,
  writeSkillsEnv,
  writeWhatsAppConfig,
} from './gateway-config';

const proxy: AuthProxyHandle = {
  port: 1,
  secret: 'proxy:secret',
  urls: { llm: 'http://127.0.0.1:1/llm', backend: 'http://127.0.0.1:1/api/v1' },
  renewSecret: () => {},
  stop: async () => {},
};
const noKey: OwnKey = { isOn: () => false, read: () => 'sk-ant-stored' };
const ownKey: OwnKey = { isOn: () => true, read: () => 'sk-ant-mine' };
const lostKey: OwnKey = { isOn: () => true, read: () => null };

let dir: string;
beforeEach(() => {
  dir = newFolder('gateway-config');
  mkdirSync(join(dir, 'agents/main/agent'), { recursive: true });
  mkdirSync(join(dir, 'agents/main/sessions'), { recursive: true });
});

const moltbot = () => join(dir, 'moltbot.json');
const profilesFile = () => join(dir, 'agents/main/agent/auth-profiles.json');
const profiles = () => JSON.parse(readFileSync(profilesFile(), 'utf8'));
const provider = () => JSON.parse(readFileSync(moltbot(), 'utf8')).models.providers.tindral;
const writeJson = (path: string, value: unknown) => writeFileSync(path, JSON.stringify(value));

test('model calls go through the proxy, or straight to Anthropic with the own key', () => {
  const write = (proxy: AuthProxyHandle | null, key: OwnKey) =>
    writeGatewayAuthConfig(dir, 'http://backend/api/v1', proxy, key);

  for (const key of [noKey, lostKey]) {
    expect(write(proxy, key)).toBe(true);
    expect(provider()).toMatchObject({
      baseUrl: 'http://127.0.0.1:1/llm',
      headers: { 'x-tindral-session-id': 'main' },
    });
    expect(profiles().profiles['tindral:default'].key).toBe('proxy:secret');
  }
  updateSessionKey(dir, 'conversation-1', noKey);
  expect(provider().headers).toEqual({ 'x-tindral-session-id': 'conversation-1' });

  expect(write(proxy, ownKey)).toBe(true);
  expect(provider().headers).toBeUndefined();
  expect(profiles().profiles['tindral:default'].key).toBe('sk-ant-mine');
  expect(statSync(profilesFile()).mode & 0o777).toBe(0o600);

  // Signed out, and no proxy to take over: the key must not stay in use.
  expect(write(null, noKey)).toBe(false);
  expect(readFileSync(profilesFile(), 'utf8')).not.toContain('sk-ant');
});

test('strangers and groups can’t write to the agent; what the user or the gateway set stays', () => {
  writeWhatsAppConfig(dir);
  expect(readMoltbotConfig(dir).channels).toEqual({
    whatsapp: { dmPolicy: 'allowlist', groupPolicy: 'disabled' },
  });
  writeJson(moltbot(), {
    theirs: 1,
    browser: { headless: true },
    web: { enabled: false, reconnect: { maxAttempts: 5 } },
    channels: { whatsapp: { dmPolicy: 'open' } },
    agents: { defaults: { heartbeat: { enabled: true, target: 'last' } } },
  });
  writeBrowserConfig(dir);
  writeWhatsAppConfig(dir);
  ensureHeartbeatDisabled(dir);
  expect(readMoltbotConfig(dir)).toEqual({
    theirs: 1,
    browser: { headless: true },
    web: { enabled: false, reconnect: { maxAttempts: 3000 } },
    channels: { whatsapp: { dmPolicy: 'open', groupPolicy: 'disabled' } },
    agents: { defaults: { heartbeat: { target: 'none' } } },
  });
});

test('a file is written only when something changed', () => {
  writeGatewayAuthConfig(dir, '', proxy, noKey);
  updateSessionKey(dir, 'a', noKey);
  const { ino } = statSync(moltbot());
  updateSessionKey(dir, 'a', noKey);
  ensureSame();
  updateSessionKey(dir, 'b', ownKey);
  ensureSame();
  updateSessionKey(dir, 'b', noKey);
  expect(provider().headers['x-tindral-session-id']).toBe('b');

  function ensureSame() {
    expect(statSync(moltbot()).ino).toBe(ino);
  }
});

test('of a damaged file a copy is kept', () => {
  writeFileSync(moltbot(), '{"mine": tru');
  updateSessionKey(dir, 'a', noKey);
  expect(readFileSync(moltbot(), 'utf8')).toBe('{"mine": tru');
  writeBrowserConfig(dir);
  expect(Object.keys(readMoltbotConfig(dir))).toEqual(['browser']);
  const copy = readdirSync(dir).find((name) => name.startsWith('moltbot.json.damaged'));
  expect(readFileSync(join(dir, copy!), 'utf8')).toBe('{"mine": tru');
});

test('the proxy’s secret leaves the skills’ environment at quit', () => {
  writeSkillsEnv(dir, 'http://backend', '/skills', { backendUrl: 'http://proxy', secret: 's' });
  const env = () => readMoltbotConfig(dir).env;
  expect(env()).toMatchObject({
    TINDRAL_BACKEND_URL: 'http://proxy',
    TINDRAL_PROXY_SECRET: 's',
    TINDRAL_CALENDAR_CLI: '/skills/tindral-meetings/calendar-query.mjs',
  });
  expect(statSync(moltbot()).mode & 0o777).toBe(0o600);
  cleanupProxySecret(dir);
  expect(env()).not.toHaveProperty('TINDRAL_PROXY_SECRET');
  expect(env()).not.toHaveProperty('TINDRAL_BACKEND_URL');
  expect(env()).toHaveProperty('TINDRAL_API_URL', 'http://backend');
});

test('cooldowns that still hold, and recent errors, are cleared', () => {
  expect(clearAuthProfileCooldown(dir)).toBe(false);
  const past = { cooldownUntil: 1, errorCount: 0 };
  writeJson(profilesFile(), { usageStats: { past } });
  expect(clearAuthProfileCooldown(dir)).toBe(false);
  const cooling = { cooldownUntil: Date.now() + 60_000, lastUsed: 5 };
  writeJson(profilesFile(), { usageStats: { past, cooling, failed: { errorCount: 2 } } });
  expect(clearAuthProfileCooldown(dir)).toBe(true);
  expect(profiles().usageStats).toEqual({
    past,
    cooling: { lastUsed: 5, errorCount: 0 },
    failed: { errorCount: 0 },
  });
});

test('sessions forget their list of skills and nothing else', () => {
  const file = join(dir, 'agents/main/sessions/sessions.json');
  writeJson(file, { a: { skillsSnapshot: ['old'], id: 1 }, version: 2 });
  clearSkillsSnapshot(dir);
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual({ a: { id: 1 }, version: 2 });
});

test('what the gateway writes while a file is being changed is kept', () => {
  const file = join(dir, 'shared.json');
  writeJson(file, { ours: 1 });
  let isFirst = true;
  editJsonFile(file, (content) => {
    content.ours = 2;
    if (isFirst) writeJson(file, { ours: 1, theirs: 1 });
    isFirst = false;
  });
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual({ ours: 2, theirs: 1 });
});
