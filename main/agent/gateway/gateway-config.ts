import { join } from 'node:path';
import { isObject, type JsonObject } from '../../../bridge/shared/json';
import { getAnthropicBaseUrl } from '../../backend/environment';
import type { AuthProxyHandle } from '../model-proxy/local-proxy';
import { getByokApiKey, getByokConfig } from '../own-key/own-key';
import { editJsonFile, objectAt, readJsonFile } from '../state-file';
import { PROVIDER, removeOwnKeyProfile, writeTindralAuthProfile } from './auth-profiles';
import { agentDefaults, models, skillScripts } from './gateway-defaults';

export { clearAuthProfileCooldown, clearSkillsSnapshot } from './auth-profiles';

const SESSION_HEADER = 'x-tindral-session-id';

export interface OwnKey {
  isOn(): boolean;
  read(): string | null | undefined;
}
const storedKey: OwnKey = { isOn: () => getByokConfig().enabled, read: getByokApiKey };

/**
 * Tells the gateway where its model calls go and with which key: straight to Anthropic with the
 * user's own, else through the local proxy. Returns false when there is neither.
 */
export function writeGatewayAuthConfig(
  stateDir: string,
  apiUrl: string,
  proxy: AuthProxyHandle | null,
  ownKey = storedKey,
): boolean {
  const key = ownKey.isOn() ? ownKey.read() : undefined;
  if (key) {
    console.log('BYOK enabled — routing LLM directly to Anthropic API');
    writeModelsConfig(stateDir, apiUrl, { baseUrl: getAnthropicBaseUrl() });
    writeTindralAuthProfile(stateDir, key);
    return true;
  }
  if (proxy) {
    console.log(`Routing LLM through auth proxy at ${proxy.urls.llm}`);
    const headers = { [SESSION_HEADER]: 'main' };
    writeModelsConfig(stateDir, apiUrl, { baseUrl: proxy.urls.llm, headers });
    writeTindralAuthProfile(stateDir, proxy.secret);
    return true;
  }
  // A key that was switched off or signed out must not stay in use.
  removeOwnKeyProfile(stateDir);
  return false;
}

export function writeModelsConfig(
  stateDir: string,
  apiUrl: string,
  {
    baseUrl = `${apiUrl}/chat/tindralbot`,
    headers,
  }: { baseUrl?: string; headers?: Record<string, string> } = {},
): void {
  const provider = { baseUrl, api: 'anthropic-messages', models, ...(headers && { headers }) };
  editMoltbotConfig(stateDir, (config) => {
    config.models = { mode: 'merge', providers: { [PROVIDER]: provider } };
    const workspace = join(stateDir, 'agents', 'main', 'agent');
    Object.assign(objectAt(objectAt(config, 'agents'), 'defaults'), agentDefaults, { workspace });
    objectAt(config, 'session').agentToAgent = { maxPingPongTurns: 2 };
  });
  console.log('Updated Tindral agent config with provider settings');
}

/**
 * Names the conversation that the next model calls belong to. Runs before every send; the gateway
 * reads the file by itself.
 */
export function updateSessionKey(stateDir: string, sessionKey: string, ownKey = storedKey): void {
  if (ownKey.isOn()) return;
  editMoltbotConfig(stateDir, ({ models }) => {
    const skip = (what: string) =>
      console.warn(`[updateSessionKey] ${what} — session key not updated`);
    if (!isObject(models)) return skip('models config not initialised yet');
    const provider = isObject(models.providers) && models.providers[PROVIDER];
    if (!isObject(provider)) return skip('tindral provider config missing');
    if (!isObject(provider.headers)) return skip('tindral headers missing');
    provider.headers[SESSION_HEADER] = sessionKey;
  });
}

export function writeSkillsConfig(stateDir: string, skillsDir: string): void {
  editMoltbotConfig(stateDir, (config) => {
    objectAt(objectAt(config, 'skills'), 'load').extraDirs = [skillsDir];
  });
  console.log('Updated skills config with extraDirs:', skillsDir);
}

/** What the skills' scripts find in their environment. */
export function writeSkillsEnv(
  stateDir: string,
  apiUrl: string,
  skillsDir: string,
  proxy: { backendUrl: string; secret: string } | null,
): void {
  const { TINDRAL_BACKEND_URL: backendUrl, TINDRAL_PROXY_SECRET: secret } = process.env;
  editMoltbotConfig(stateDir, (config) => {
    const env = objectAt(config, 'env');
    env.TINDRAL_API_URL = apiUrl;
    if (proxy) {
      env.TINDRAL_BACKEND_URL = proxy.backendUrl;
      env.TINDRAL_PROXY_SECRET = proxy.secret;
    } else if (backendUrl) {
      env.TINDRAL_BACKEND_URL = backendUrl;
      if (secret) env.TINDRAL_PROXY_SECRET = secret;
    }
    for (const [name, script] of Object.entries(skillScripts)) env[name] = join(skillsDir, script);
  });
  console.log('Updated Tindral skills env in moltbot.json');
}

export function writeBrowserConfig(stateDir: string): void {
  const written = editMoltbotConfig(stateDir, (config) => {
    config.browser ??= { enabled: true, defaultProfile: 'clawd', headless: false };
  });
  if (written) console.log('Configured browser to use managed clawd driver');
}

export function writeWhatsAppConfig(stateDir: string): void {
  editMoltbotConfig(stateDir, (config) => {
    const web = objectAt(config, 'web');
    web.enabled ??= true;
    objectAt(web, 'reconnect').maxAttempts = 3000;
    const whatsapp = objectAt(objectAt(config, 'channels'), 'whatsapp');
    whatsapp.dmPolicy ??= 'allowlist';
    whatsapp.groupPolicy ??= 'disabled';
  });
  console.log('Enabled WhatsApp channel in moltbot config');
}

/** The gateway keeps its heartbeat but sends it nowhere: this application delivers it. */
export function ensureHeartbeatDisabled(stateDir: string): void {
  const written = editMoltbotConfig(stateDir, (config) => {
    const heartbeat = objectAt(objectAt(objectAt(config, 'agents'), 'defaults'), 'heartbeat');
    delete heartbeat.enabled;
    heartbeat.target = 'none';
  });
  if (written) console.log('[Config] Set heartbeat.target = "none"');
}

/** At quit: the proxy's secret doesn't outlive the launch in the file. Never fails its caller. */
export function cleanupProxySecret(stateDir: string): void {
  try {
    editMoltbotConfig(stateDir, ({ env }) => {
      if (!isObject(env) || !env.TINDRAL_PROXY_SECRET) return;
      delete env.TINDRAL_PROXY_SECRET;
      delete env.TINDRAL_BACKEND_URL;
    });
  } catch {
    // The next launch makes a new secret; this one is worth nothing then.
  }
}

export function getMoltbotJsonPath(stateDir: string): string {
  return join(stateDir, 'moltbot.json');
}

export function readMoltbotConfig(stateDir: string): JsonObject {
  return readJsonFile(getMoltbotJsonPath(stateDir));
}

function editMoltbotConfig(stateDir: string, edit: (config: JsonObject) => void): boolean {
  return editJsonFile(getMoltbotJsonPath(stateDir), edit, { mode: 0o600 });
}
