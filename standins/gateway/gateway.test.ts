import { expect, test } from 'vitest';
import { openClient, openGateway } from './test-gateway';

test('answers a message with a growing text, from response to final', async () => {
  const { port } = await openGateway();
  const client = await openClient(port);
  await client.send('run-1', 'Show me a table', 'chat-a');
  const { state, text } = await client.result('run-1');
  expect(state).toBe('final');
  expect(text).toContain('| Channel |');

  const texts = client.frames.flatMap(({ payload }) =>
    payload?.stream === 'assistant' ? [payload.data?.text ?? ''] : [],
  );
  expect(texts.length).toBeGreaterThan(5);
  expect(texts.every((text, index) => text.startsWith(texts[index - 1] ?? ''))).toBe(true);
  const order = client.frames.map(
    ({ type, event, payload }) => payload?.data?.phase ?? event ?? type,
  );
  expect([order[0], order[1], order[2], order[3], ...order.slice(-2)]).toEqual([
    'connect.challenge',
    'res',
    'res',
    'start',
    'end',
    'chat',
  ]);
});
