/*
 * Runs the gateway with faults switched on and checks that they show in the frames a client
 * receives.
 */
import { expect, test } from 'vitest';
import { openClient, openGateway } from './gateway-fixture';

test('can report out of turn: first events, then the response, strangers and results twice', async () => {
  const faults = { eventsFirst: true, strayRun: true, resultTwice: true, restartTextAt: 20 };
  const { port } = await openGateway(faults);
  const client = await openClient(port);
  await client.send('run-1', 'hello');
  const spoken = client.frames.findIndex(({ payload }) => payload?.stream === 'assistant');
  // The client numbers its requests, and "connect" took 1, so 2 is the response to "chat.send".
  expect(spoken).toBeLessThan(client.frames.findIndex(({ id }) => id === '2'));
  await client.result('run-1');
  // The second final may still be on its way. Frames keep their order, so once this answer is
  // here, so is everything sent before it.
  await client.request('health');
  const finals = client.frames.filter(({ payload }) => payload?.state === 'final');
  expect(finals.map(({ payload }) => payload?.runId)).toEqual(['run-1', 'run-1']);
  expect(client.frames.some(({ payload }) => payload?.runId?.startsWith('stray'))).toBe(true);
});

test('a run goes on over a dropped connection and is heard on the next', async () => {
  const { port } = await openGateway({ dropAfterTexts: 2 });
  const first = await openClient(port);
  // Listens before the message is sent, so that the drop can't be missed.
  const dropped = new Promise((closed) => first.socket.on('close', closed));
  void first.send('run-1', 'Show me a table');
  await dropped;
  const second = await openClient(port);
  expect((await second.result('run-1')).text).toContain('under [Campaigns]');
});
