import { expect, onTestFinished, test, vi } from 'vitest';
import type { AgentMessageEvent } from '../../bridge/agent';
import { openGateway, TOKEN } from '../../standins/gateway/test-gateway';
import { ChatTurns } from './chat-turns';
import { EventForwarding } from './event-forwarding';
import { GatewayClient } from './gateway-client';
import { RunRegistry } from './run-registry';

const taskId = '10000000-0000-4000-8000-000000000000';

/** The conversation half of the main process, on a real gateway; `sent` is what the page hears. */
async function openConversation() {
  const { port } = await openGateway();
  const client = new GatewayClient(`ws://127.0.0.1:${port}`);
  onTestFinished(() => client.disconnect());
  const registry = new RunRegistry();
  const sent: { channel: string; payload: unknown }[] = [];
  const shared = {
    registry,
    send: (channel: string, payload?: unknown) => void sent.push({ channel, payload }),
  };
  new EventForwarding({
    ...shared,
    isGatewayReady: () => true,
    clearModelCooldown: () => {},
    onAnswer: () => {},
  }).listenTo(client);
  const turns = new ChatTurns({
    ...shared,
    client,
    prepareGateway: async () => {},
    getSkillManifest: () => [],
    classify: () => Promise.reject(new Error('not asked')),
    onUserMessage: () => {},
  });
  await client.connect(TOKEN);
  const messages = () =>
    sent
      .filter(({ channel }) => channel === 'agent:message')
      .map(({ payload }) => payload as AgentMessageEvent);
  return { turns, registry, sent, messages };
}

test('a lead search comes back to its conversation: words, tool calls and progress', async () => {
  const { turns, registry, sent, messages } = await openConversation();
  expect(await turns.send('Find fintech companies in Berlin', taskId)).toEqual({ success: true });
  await vi.waitFor(() => expect(messages().at(-1)?.type).toBe('result'), 10_000);

  expect(
    messages()
      .map(({ content }) => content)
      .join(),
  ).not.toContain('tindral:lead_progress');
  for (const channel of ['agent:message', 'agent:tool-call', 'lead-progress']) {
    const payloads = sent.filter((event) => event.channel === channel);
    expect(payloads.length).toBeGreaterThan(0);
    for (const { payload } of payloads) expect(payload).toMatchObject({ sessionKey: taskId });
  }
  expect(registry.runningTaskIds()).toEqual([]);
});

test('a stop in mid-run leaves what was said, and nothing running', async () => {
  const { turns, registry, messages } = await openConversation();
  await turns.send('Write a long reply', taskId);
  await vi.waitFor(() => expect(messages().length).toBeGreaterThan(2), 10_000);
  expect(await turns.send('stop', taskId)).toEqual({ success: true });
  await vi.waitFor(() => expect(messages().at(-1)?.type).toBe('result'), 10_000);

  expect(messages().at(-1)?.data).toEqual({ aborted: true });
  expect(messages().at(-1)?.content).not.toBe('');
  expect(registry.runningTaskIds()).toEqual([]);
});
