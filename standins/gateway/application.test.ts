import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { AgentMessageEvent, ToolCallEvent } from '../../bridge/agent';
import { GatewayClient } from '../../main/agent/gateway-client';
import {
  updateSessionKey,
  writeGatewayAuthConfig,
  writeSkillsConfig,
  writeSkillsEnv,
} from '../../main/agent/gateway-config';
import { createAuthProxy } from '../../main/agent/local-proxy';
import { startServices } from '../services';
import { portOf, signInToken, spawnProgram, TOKEN } from './test-gateway';

const noOwnKey = { isOn: () => false, read: () => null };

test("the application's own files, proxy and client carry a turn with a lead search", async () => {
  const services = await startServices({ leadFillMs: 100 });
  const token = await signInToken(services);
  const proxy = await createAuthProxy({
    upstreamBaseUrl: services.apiUrl,
    getFreshToken: async () => token,
  });
  const stateDir = mkdtempSync(join(tmpdir(), 'gateway-'));
  const skills = join(import.meta.dirname, '../../resources/skills');
  const { backend: backendUrl } = proxy.urls;
  writeGatewayAuthConfig(stateDir, services.apiUrl, proxy, noOwnKey);
  writeSkillsConfig(stateDir, skills);
  writeSkillsEnv(stateDir, services.apiUrl, skills, { backendUrl, secret: proxy.secret });
  updateSessionKey(stateDir, 'chat-a', noOwnKey);
  // The port is passed as 0, so the real one is known only once the process runs, and the client
  // can't be made earlier.
  const port = await portOf(spawnProgram(stateDir, 0));
  const client = new GatewayClient(`ws://127.0.0.1:${port}`);
  onTestFinished(async () => {
    client.disconnect();
    await proxy.stop();
    await services.close();
    rmSync(stateDir, { recursive: true, force: true });
  });

  await client.connect(TOKEN);
  const tools: ToolCallEvent[] = [];
  client.on('tool-call', (call: ToolCallEvent) => tools.push(call));
  // The listeners are attached before the message is sent, so that a quick answer can't slip past.
  // Progress messages are skipped, and the first message of another type settles the promise, an
  // error included.
  const result = new Promise<AgentMessageEvent>((done) => {
    client.on('message', (message) => message.type !== 'progress' && done(message));
  });
  await client.sendMessage('Find fintech companies in Berlin', 'chat-a', [], 'run-1');
  expect(await result).toMatchObject({
    type: 'result',
    runId: 'run-1',
    sessionKey: 'chat-a',
    content: expect.stringMatching(
      /^> No model[\s\S]*I'll search for fintech[\s\S]*<<tindral:lead_progress:/,
    ),
  });
  expect(tools.at(-1)).toMatchObject({ tool: 'leads-query', output: { total: 10 } });
});
