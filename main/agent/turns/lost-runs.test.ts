import { EventEmitter } from 'node:events';
import { expect, test, vi } from 'vitest';
import { jobsWithoutBackend } from '../progress/test-jobs';
import { EventForwarding } from './event-forwarding';
import { RunRegistry } from './run-registry';

test('runs of a gateway that has ended are over and say so; a router reply goes on', () => {
  const registry = new RunRegistry();
  registry.bind('desktop-1-a', 'first');
  registry.bind('router-1-b', 'second');
  const send = vi.fn();
  const forwarding = new EventForwarding({
    registry,
    send,
    jobs: jobsWithoutBackend(send),
    isGatewayReady: () => false,
    clearModelCooldown: () => {},
    onAnswer: () => {},
  });
  const client = Object.assign(new EventEmitter(), { isConnected: () => true });
  forwarding.listenTo(client);
  forwarding.endLostRuns();
  const sessionKey = '6f0c1d5e-0000-4000-8000-000000000001';
  client.emit('message', { type: 'progress', content: 'late', runId: 'desktop-1-a', sessionKey });

  expect(registry.runningTaskIds()).toEqual(['second']);
  expect(send.mock.calls).toEqual([
    ['agent:message', expect.objectContaining({ type: 'error', sessionKey: 'first' })],
  ]);
});
