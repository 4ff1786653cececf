/*
 * Checks that the end of a run also reaches what hung on it: a search without a dataset, and the
 * conversation that waits for an answer. Runs are bound by hand and end through an emitted
 * message, through the registry's sweep or through `endLostRuns`; `send` then shows what the page
 * was told.
 */
import { EventEmitter } from 'node:events';
import { afterEach, expect, test, vi } from 'vitest';
import type { GatewayEventMap } from '../gateway/gateway-events';
import { jobsWithoutBackend } from '../progress/jobs-fixture';
import { EventForwarding } from './event-forwarding';
import { RunRegistry } from './run-registry';

afterEach(() => void vi.useRealTimers());

test.each([
  ['ended', 'result'],
  ['failed', 'error'],
  ['ended unheard', undefined],
] as const)('a search that has no dataset yet ends with a run that %s', (_, type) => {
  // Before `startSweep`, so that the sweep runs on the fake clock.
  vi.useFakeTimers();
  const conversationId = '6f0c1d5e-0000-4000-8000-000000000001';
  const registry = new RunRegistry();
  const send = vi.fn();
  const jobs = jobsWithoutBackend(send);
  const forwarding = new EventForwarding({
    registry,
    send,
    jobs,
    isGatewayReady: () => true,
    clearModelCooldown: () => {},
    onAnswer: () => {},
  });
  const client = Object.assign(new EventEmitter<GatewayEventMap>(), { isConnected: () => true });
  forwarding.listenTo(client);
  registry.startSweep();
  registry.bind('desktop-1-a', conversationId);
  // There is no output, hence no `table_id` to follow, and the search can only end with its run.
  jobs.noteToolCall(conversationId, { input: { command: 'leads-query generate --query "Banks"' } });
  if (type) client.emit('message', { type, content: '', runId: 'desktop-1-a' });
  else {
    // Reconnecting puts the open runs in doubt. This one stays silent, so it expires within the 91
    // seconds, and `onExpired` tells the jobs.
    client.emit('connected');
    vi.advanceTimersByTime(91_000);
  }
  // It has to be the last call, after the run's own message. Even a plain result gives
  // `disconnected`, since only a stopped run gives `stopped`.
  expect(send).toHaveBeenLastCalledWith(
    'lead-progress',
    expect.objectContaining({ sessionKey: conversationId, ended: 'disconnected' }),
  );
});

test('runs of a gateway that has ended are over and say so, unless the user had stopped them; a router reply goes on', () => {
  const registry = new RunRegistry();
  registry.bind('desktop-1-a', 'first');
  registry.bind('router-1-b', 'second');
  registry.bind('desktop-1-c', 'third');
  // Its run is ended like the first, but without an error message, because nobody waits for it.
  registry.markUnwanted('third');
  const send = vi.fn();
  const forwarding = new EventForwarding({
    registry,
    send,
    jobs: jobsWithoutBackend(send),
    isGatewayReady: () => false,
    clearModelCooldown: () => {},
    onAnswer: () => {},
  });
  const client = Object.assign(new EventEmitter<GatewayEventMap>(), { isConnected: () => true });
  forwarding.listenTo(client);
  forwarding.endLostRuns();
  // A full id, so that the late text could find a conversation by its session. The run's place
  // among the lost ones keeps it out.
  const conversationId = '6f0c1d5e-0000-4000-8000-000000000001';
  client.emit('message', {
    type: 'progress',
    content: 'late',
    runId: 'desktop-1-a',
    sessionKey: conversationId,
  });

  // The router's reply is typed by this process and needs no gateway, so its run stays.
  expect(registry.runningTaskIds()).toEqual(['second']);
  expect(send.mock.calls).toEqual([
    ['agent:message', expect.objectContaining({ type: 'error', sessionKey: 'first' })],
  ]);
});
