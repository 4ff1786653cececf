import { randomBytes } from 'node:crypto';
import { mkdirSync } from 'node:fs';
import { app } from 'electron';
import { FAILURES } from '../../../bridge/shared/failures';
import { getTindralApiUrl } from '../../backend/environment';
import { safeSend } from '../../shell/channels';
import { isQuitting } from '../../shell/quitting';
import { Subscribers } from '../../shell/subscribers';
import type { AuthProxyHandle } from '../model-proxy/local-proxy';
import { handOverAgent } from '../persona/agent-owner';
import { getSkillsDir, getTindralStateDir } from '../state-dir';
import { killProcessOnPort } from './free-port';
import {
  clearSkillsSnapshot,
  ensureHeartbeatDisabled,
  writeBrowserConfig,
  writeGatewayAuthConfig,
  writeSkillsConfig,
  writeSkillsEnv,
  writeWhatsAppConfig,
} from './gateway-config';
import { GatewayHost } from './gateway-host';
import { gatewayEnvironment, getGatewayPath, spawnGateway } from './gateway-launcher';
import { qrCodeOutput } from './gateway-output';

/** Where the gateway listens on this machine. The setting lets a second copy run beside the first. */
export const GATEWAY_PORT = Number(process.env.TINDRAL_GATEWAY_PORT) || 18789;
/** The DevTools port of the browser that the gateway manages. */
export const MANAGED_BROWSER_PORT = GATEWAY_PORT + 11;
/** New on every launch and kept in memory: only this process can speak to its gateway. */
const GATEWAY_TOKEN = randomBytes(32).toString('hex');

let currentProxy: AuthProxyHandle | null = null;
let isAskedFor = false;
let hasStartedBefore = false;

/** What else in the application follows the gateway's comings and goings. */
const ready = new Subscribers<[]>('Gateway ready');
const ended = new Subscribers<[]>('Gateway ended');

const host = new GatewayHost({
  spawn: launch,
  onOutput: (chunk) => {
    const code = qrCodeOutput(chunk);
    if (code) safeSend('gateway:output', code);
  },
  onReady: () => ready.tell(),
  onEnd: () => ended.tell(),
  port: GATEWAY_PORT,
});

/** Starts the agent gateway; resolves when it counts as ready. */
export async function startGateway(proxy: AuthProxyHandle | null = null): Promise<void> {
  currentProxy = proxy;
  isAskedFor = true;
  await host.start().catch(explainMissingNode);
}

/** Resolves when the gateway is ready; one that is down is started, by all who ask for it together. */
export async function ensureGateway(): Promise<void> {
  // Start-up knows what to start it with, and at the end nothing may be left behind.
  if (!isAskedFor || isQuitting()) throw new Error(FAILURES.gatewayDown);
  await host.ensureReady().catch(explainMissingNode);
}

/** Starts the gateway anew, with its files written from the state of this moment. */
export function restartGateway(): Promise<void> {
  return host.restart();
}

/** Stops the gateway; resolves when it has ended. */
export async function stopGateway(): Promise<void> {
  await host.stop();
}

/** Stops the gateway and its browser, which may outlive it: then nothing writes the agent's files. */
export async function stopAgent(): Promise<void> {
  await host.stop();
  if (hasStartedBefore) killProcessOnPort(MANAGED_BROWSER_PORT);
}

/** Hears each time a gateway is ready and each time it has ended, be it stopped or crashed. */
export function followGateway({ onReady, onEnd }: { onReady?(): void; onEnd?(): void }): void {
  if (onReady) ready.add(onReady);
  if (onEnd) ended.add(onEnd);
}

export const isGatewayReady = (): boolean => host.isReady;
export const getGatewayToken = (): string => GATEWAY_TOKEN;
/** The proxy that the gateway was last started with. */
export const getCurrentProxy = (): AuthProxyHandle | null => currentProxy;

function launch() {
  console.log('Starting gateway...');
  console.log('Gateway path:', getGatewayPath());
  const stateDir = getTindralStateDir();
  mkdirSync(stateDir, { recursive: true, mode: 0o700 });
  if (!hasStartedBefore) {
    killProcessOnPort(GATEWAY_PORT, MANAGED_BROWSER_PORT);
    hasStartedBefore = true;
  }
  // Nobody gets the last user's agent: while this fails, none starts.
  handOverAgent();
  writeGatewayFiles(stateDir);
  const port = String(GATEWAY_PORT);
  return spawnGateway(
    ['gateway', '--port', port, '--allow-unconfigured', '--token', GATEWAY_TOKEN],
    gatewayEnvironment(process.env, stateDir, currentProxy),
  );
}

function writeGatewayFiles(stateDir: string): void {
  const apiUrl = getTindralApiUrl();
  const skillsDir = getSkillsDir();
  clearSkillsSnapshot(stateDir);
  writeSkillsConfig(stateDir, skillsDir);
  writeBrowserConfig(stateDir);
  writeWhatsAppConfig(stateDir);
  ensureHeartbeatDisabled(stateDir);
  if (!writeGatewayAuthConfig(stateDir, apiUrl, currentProxy)) {
    console.log('No auth available (no proxy, no BYOK key) - user may need to login');
  }
  const proxy = currentProxy && {
    backendUrl: currentProxy.urls.backend,
    secret: currentProxy.secret,
  };
  writeSkillsEnv(stateDir, apiUrl, skillsDir, proxy);
}

/** An installed application brings its own Node: without it, only a new installation helps. */
function explainMissingNode(error: Error): never {
  const cause = error.cause as NodeJS.ErrnoException | undefined;
  if (!app.isPackaged || cause?.code !== 'ENOENT') throw error;
  const message =
    'Gateway failed to start: the Node runtime that comes with the application was not found. Please reinstall the app.';
  throw Object.assign(new Error(message, { cause }), { code: 'BUNDLED_NODE_NOT_FOUND' });
}
