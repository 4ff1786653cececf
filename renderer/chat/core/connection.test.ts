/*
 * Exercises how the link to the agent is won, lost and regained, as seen through the chat's
 * observables. Each test swaps the answer to `connect`, emits status changes as the main side
 * would, and moves a test clock, so waits of minutes pass at once. The answer has to be swapped
 * before the clock moves, because the next retry uses whatever is set by then.
 */
import { expect, test, vi } from 'vitest';
import type { BridgeApi } from '../../../bridge';
import { settled, TestWindow } from './window-fixture';

const refused = async () => ({ success: false as const, error: 'ECONNREFUSED' });

test('the first connection is tried for as long as it takes', async () => {
  const ask = vi.fn(async () => ({ success: false as const, error: 'Gateway not running' }));
  const { chat, main, clock } = new TestWindow(undefined, undefined, { connect: ask });
  const { connection } = chat;
  await settled();
  await clock.advance(14_999);
  expect(connection.holdUp.value).toBeUndefined();
  await clock.advance(1);
  expect(connection.holdUp.value).toMatch(/^Tindral is still waking up/);
  await clock.advance(600_000);
  // The wait doubles from about half a second up to a cap of 30 seconds, so ten minutes hold more
  // than twenty tries.
  expect(ask.mock.calls.length).toBeGreaterThan(20);
  expect(connection.wasConnected.value).toBe(false);

  // What is already a sentence for people is told as it is.
  const forPeople = 'The Node runtime was not found. Please reinstall the app.';
  ask.mockResolvedValue({ success: false, error: forPeople });
  // Before the first success `connect` keeps retrying like `reconnect`, and as the 15 seconds are
  // over, the new reason reaches `holdUp` at once.
  await connection.connect();
  expect(connection.holdUp.value).toBe(forPeople);

  main.answers.connect = async () => ({ success: true });
  await clock.advance(30_000);
  expect(chat.connection.status.value).toBe('connected');
  expect(chat.connection.wasConnected.value).toBe(true);
});

test('a dropped connection is tried five times, then waits for the user', async () => {
  const { chat, main, clock } = await TestWindow.connected();
  const { connection } = chat;
  const tries: number[] = [];
  const droppedAt = clock.now();
  main.answers.connect = () => {
    tries.push((clock.now() - droppedAt) / 1_000);
    return refused();
  };
  main.emit('agent:status', { connected: false });
  expect(connection.status.value).toBe('retrying');
  await clock.advance(120_000);
  // Waits grow by half each time: 2, 3, 4.5, 6.75 and 10.125 seconds, summed here. The fifth
  // failure leaves no further delay, so the status becomes an error.
  expect(tries).toEqual([2, 5, 9.5, 16.25, 26.375]);
  expect(connection.status.value).toBe('error');
  expect(connection.error.value).toMatch(/^Tindral lost its connection/);

  await connection.connect();
  expect(connection.status.value).toBe('error');
  main.answers.connect = async () => ({ success: true });
  await connection.connect();
  expect(connection.status.value).toBe('connected');
  expect(connection.error.value).toBeUndefined();
});

test('an answer that was overtaken changes nothing', async () => {
  const { chat, main, clock } = await TestWindow.connected();
  let answerLate: (result: Awaited<ReturnType<BridgeApi['connect']>>) => void = () => {};
  main.answers.connect = () =>
    new Promise((resolve) => {
      answerLate = resolve;
    });
  main.emit('agent:status', { connected: false });
  await clock.advance(2_000);
  // Success replaces the current attempt, so the pending one finds itself overtaken and its
  // failure is dropped.
  main.emit('agent:status', { connected: true });
  answerLate({ success: false, error: 'too late' });
  await clock.advance(60_000);
  expect(chat.connection.status.value).toBe('connected');
});

test.each([
  ['the network returns', (window: TestWindow) => window.page('online')],
  [
    'the machine wakes',
    (window: TestWindow) => {
      window.clock.sleep(300_000);
      window.page('visible');
    },
  ],
])('a lost connection is taken up again when %s', async (_, comeBack) => {
  const window = await TestWindow.connected();
  const { chat, main, clock } = window;
  main.answers.connect = refused;
  main.emit('agent:status', { connected: false });
  // Outlasts all five retries, which end after 26.375 seconds.
  await clock.advance(60_000);
  expect(chat.connection.status.value).toBe('error');
  main.answers.connect = async () => ({ success: true });
  comeBack(window);
  await settled();
  expect(chat.connection.status.value).toBe('connected');
});

test('complaints about a missing connection go when it is back, what was said stays', async () => {
  const window = await TestWindow.connected();
  const { chat, main, clock } = window;
  const drop = () => {
    main.emit('agent:status', { connected: false });
    // Long enough for the first retry, which succeeds and so triggers the clean-up.
    return clock.advance(2_000);
  };
  main.answers.checkHealth = async () => false;
  await chat.send('Hello');
  expect(window.lines()).toHaveLength(1);
  await drop();
  expect(window.lines()).toEqual([]);

  main.says(window.open, 'run-1', 'Hello', { type: 'result' });
  await chat.send('Hello');
  await drop();
  // One message that is not a status keeps the whole transcript, the complaint included.
  expect(window.lines()).toHaveLength(2);
});
