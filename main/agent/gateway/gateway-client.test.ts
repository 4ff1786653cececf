import { once } from 'node:events';
import { afterEach, expect, test, vi } from 'vitest';
import type { AgentMessageEvent } from '../../../bridge/agent';
import { FakeGateway } from '../../../standins/gateway/fake-gateway-fixture';
import { GatewayClient } from './gateway-client';

const closeAfter: { close(): void }[] = [];
afterEach(() => {
  for (const open of closeAfter.splice(0)) open.close();
  vi.useRealTimers();
});

async function start(answers?: Parameters<typeof FakeGateway.start>[0]) {
  const gateway = await FakeGateway.start(answers);
  const client = new GatewayClient(gateway.url, () => '/media');
  const messages: AgentMessageEvent[] = [];
  client.on('message', (message) => messages.push(message));
  closeAfter.push(gateway, { close: () => client.disconnect() });
  return { gateway, client, messages };
}

const say = (gateway: FakeGateway, runId: string, stream: string, data: object) =>
  gateway.say('agent', { runId, stream, data });

test('shakes hands with the token, and only once for one connection', async () => {
  const { gateway, client } = await start();
  const connected = vi.fn();
  client.on('connected', connected);
  const log = vi.spyOn(console, 'log');
  await client.connect('secret');
  await client.connect('secret');
  await client.callGatewayMethod('health');

  expect(gateway.sent('connect')).toEqual([
    expect.objectContaining({ minProtocol: 3, auth: { token: 'secret' } }),
  ]);
  expect(connected).toHaveBeenCalledOnce();
  expect(log.mock.calls.join()).toMatch(/"method":"connect"/);
  expect(log.mock.calls.join()).not.toContain('secret');
  expect(gateway.requests[0]?.id).toBe('1');
  expect(gateway.requests.find(({ method }) => method === 'health')).not.toHaveProperty('params');
});

const refuse = () => {
  throw new Error('wrong token');
};

test.each([
  ['an error', refuse, 'wrong token'],
  ['another greeting', () => ({ type: 'hello' }), 'Connection handshake failed'],
])('a handshake refused with %s rejects', async (_how, connect, message) => {
  const { client } = await start({ connect });
  await expect(client.connect('x')).rejects.toThrow(message);
  expect(client.isConnected()).toBe(false);
});

test('a connect that is overtaken ends as the later one does', async () => {
  const { client } = await start();
  const first = client.connect('x');
  const second = client.connect('x');
  await expect(Promise.all([first, second])).resolves.toEqual([true, true]);

  const { client: other } = await start({ connect: () => undefined });
  const pending = other.connect('x');
  other.disconnect();
  await expect(pending).rejects.toThrow('Disconnected');
});

test('two runs at once, one never confirmed, with events before the answer and each end told twice', async () => {
  const { gateway, client, messages } = await start({
    'chat.send': ({ idempotencyKey }, gateway) => {
      say(gateway, String(idempotencyKey), 'assistant', { text: `Hello ${idempotencyKey}` });
      return idempotencyKey === 'a' ? {} : undefined;
    },
  });
  await client.connect();
  await Promise.all([
    client.sendMessage('hi', 'one', [], 'a'),
    client.sendMessage('hi', 'two', [], 'b'),
  ]);
  expect(messages.map(({ content }) => content)).toEqual(['Hello a', 'Hello b']);

  messages.length = 0;
  for (const runId of ['b', 'a']) {
    say(gateway, runId, 'lifecycle', { phase: 'end' });
    gateway.say('chat', { runId, state: 'final' });
  }
  await client.callGatewayMethod('health');
  expect(messages.map(({ type, content }) => [type, content])).toEqual([
    ['result', 'Hello b'],
    ['result', 'Hello a'],
  ]);
});

test('a socket that drops in mid-run is reported after the grace, then open requests fail', async () => {
  const { gateway, client } = await start({ 'chat.send': () => undefined });
  await client.connect();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const log: string[] = [];
  client.on('disconnected', () => log.push('disconnected'));
  const sending = client.sendMessage('hi').catch(({ message }) => log.push(message));
  await expect.poll(() => gateway.sent('chat.send')).toHaveLength(1);

  gateway.dropSocket();
  await expect.poll(() => client.isConnected()).toBe(false);
  expect(log).toEqual([]);
  vi.advanceTimersByTime(3000);
  await sending;
  expect(log).toEqual(['disconnected', 'Connection closed']);
});

test('a reconnect within the grace goes unnoticed', async () => {
  const { gateway, client } = await start();
  await client.connect();
  const disconnected = vi.fn();
  client.on('disconnected', disconnected);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  gateway.dropSocket();
  await expect.poll(() => client.isConnected()).toBe(false);
  await client.connect();
  vi.advanceTimersByTime(3000);
  expect(disconnected).not.toHaveBeenCalled();
});

test('a gateway that no longer answers is hung up on', async () => {
  const { client } = await start({ health: () => undefined });
  vi.useFakeTimers({ shouldAdvanceTime: true });
  await client.connect();
  vi.advanceTimersByTime(30_000);
  vi.advanceTimersByTime(9_000);
  expect(client.isConnected()).toBe(true);
  vi.advanceTimersByTime(1_000);
  await expect.poll(() => client.isConnected()).toBe(false);
});

test('with nobody there, connect rejects with the reason', async () => {
  const { gateway, client } = await start();
  gateway.close();
  const errors = once(client, 'error').catch((error) => [error]);
  await expect(client.connect()).rejects.toThrow('ECONNREFUSED');
  await errors;
  await expect(client.callGatewayMethod('health')).rejects.toThrow('Not connected');
});

test('images travel beside a message, files inside it', async () => {
  const { gateway, client } = await start();
  await client.connect();
  const image = { mimeType: 'image/png', fileName: 'a.png', content: 'AAAA' };
  const base64 = (text: string) => Buffer.from(text, 'latin1').toString('base64');
  await client.sendMessage('Look', 'one', [
    image,
    { mimeType: 'text/csv', fileName: 'a.csv', content: base64('x\n```\nü') },
    { mimeType: 'application/pdf', content: base64('p'.repeat(1536)) },
  ]);
  const [sent] = gateway.sent('chat.send');
  expect(sent?.attachments).toEqual([image]);
  expect(sent?.message).toMatch(
    /^Look\n\n\[Attached: a\.csv\]\n````\nx\n```\nü\n````\n\n\[Attached file: application\/pdf\]\nFile saved at: \/media\/[0-9a-f]{64}\.pdf\n\(2 KB, application\/pdf\)$/,
  );
});
