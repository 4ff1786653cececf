import type { ChildProcess } from 'node:child_process';
import { join } from 'node:path';
import { onTestFinished, vi } from 'vitest';
import type { AgentMessageEvent } from '../../bridge/agent';
import { newFolder } from '../../bridge/shared/folder-fixture';
import { GatewayClient } from '../../main/agent/gateway/gateway-client';
import {
  clearAuthProfileCooldown,
  updateSessionKey,
  writeGatewayAuthConfig,
  writeSkillsConfig,
  writeSkillsEnv,
} from '../../main/agent/gateway/gateway-config';
import { GatewayHost } from '../../main/agent/gateway/gateway-host';
import { createAuthProxy } from '../../main/agent/model-proxy/local-proxy';
import { openConversations } from '../../main/agent/turns/conversations';
import { RunRegistry } from '../../main/agent/turns/run-registry';
import { freePort } from '../../scripts/run-app.mjs';
import { startServices } from '../services';
import type { Faults } from './faults';
import { signInToken, spawnProgram, TOKEN } from './gateway-fixture';

const noOwnKey = { isOn: () => false, read: () => null };
const skills = join(import.meta.dirname, '../../resources/skills');

/**
 * For tests: everything between the page and the backend, with a gateway process of its own. Each
 * start of the gateway takes the next of the given faults, and the last for all that follow.
 */
export async function startAgent(...faults: [Faults, ...Faults[]]) {
  const services = await startServices({ leadFillMs: 100 });
  const token = await signInToken(services);
  // The one token fetched above is handed out for the whole test, so nothing here renews a
  // sign-in.
  const proxy = await createAuthProxy({
    upstreamBaseUrl: services.apiUrl,
    getFreshToken: async () => token,
  });
  const stateDir = newFolder('agent');
  const port = await freePort();
  const gateways: ChildProcess[] = [];
  // The host is built before `openConversations` can supply a listener, so its callbacks look this
  // variable up at call time. Passing `follower.onReady` itself would tie the host to these empty
  // functions for good.
  let follower = { onReady() {}, onEnd() {} };
  // Only the first fault decides how long readiness is waited for, since the host is built once
  // while faults change with each start.
  const host = new GatewayHost({
    port,
    readyWaitMs: faults[0].neverReady ? 1 : 60_000,
    restartDelaysMs: [1, 1],
    onOutput: () => {},
    onReady: () => follower.onReady(),
    onEnd: () => follower.onEnd(),
    spawn: () => {
      const { backend: backendUrl } = proxy.urls;
      writeGatewayAuthConfig(stateDir, services.apiUrl, proxy, noOwnKey);
      writeSkillsConfig(stateDir, skills);
      writeSkillsEnv(stateDir, services.apiUrl, skills, { backendUrl, secret: proxy.secret });
      // `gateways.length` still counts the earlier starts here, so the push has to come after.
      // With two faults, starts 0 and 1 take their own, and start 2 finds nothing and falls back
      // to the last.
      const gateway = spawnProgram(stateDir, port, faults[gateways.length] ?? faults.at(-1));
      gateways.push(gateway);
      return gateway;
    },
  });

  const client = new GatewayClient(`ws://127.0.0.1:${port}`);
  const registry = new RunRegistry();
  const sent: { channel: string; payload: unknown }[] = [];
  const { link, turns } = openConversations({
    client,
    token: TOKEN,
    registry,
    send: (channel: string, payload?: unknown) => void sent.push({ channel, payload }),
    followGateway: (listener) => {
      follower = listener;
    },
    restartGateway: () => host.restart(),
    isGatewayReady: () => host.isReady,
    freshenSignIn: async () => {},
    clearModelCooldown: () => clearAuthProfileCooldown(stateDir),
    nameSession: (sessionKey) => updateSessionKey(stateDir, sessionKey, noOwnKey),
    getSkillManifest: () => [],
    classify: () => Promise.reject(new Error('not asked')),
    onUserMessage: () => {},
    onAnswer: () => {},
    read: async (path) => {
      const headers = { authorization: `Bearer ${token}` };
      const answer = await fetch(services.apiUrl + path, { headers });
      return ((await answer.json()) as { data: unknown }).data;
    },
    datasetLink: (tableId) => `${services.webUrl}/datasets/${tableId}`,
  });
  onTestFinished(async () => {
    link.close();
    host.stop();
    await proxy.stop();
    await services.close();
  });

  const messages = (taskId: string) =>
    sent
      .filter(({ channel }) => channel === 'agent:message')
      .map(({ payload }) => payload as AgentMessageEvent)
      .filter(({ sessionKey }) => sessionKey === taskId);
  /** Waits until the conversation's run is over, and answers with how it ended. */
  const ending = (taskId: string) =>
    vi.waitFor(() => {
      // Only the newest message counts, so after a second turn in the same conversation the first
      // turn's end still satisfies this until another message arrives.
      const last = messages(taskId).at(-1);
      if (!last || last.type === 'progress') throw new Error(`No end of ${taskId} yet`);
      return last;
    }, 30_000);
  return { services, host, gateways, client, link, turns, registry, sent, messages, ending };
}
