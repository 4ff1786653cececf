import { expect, test, vi } from 'vitest';
import { EventForwarding } from './event-forwarding';
import { RunRegistry } from './run-registry';

test('runs of a gateway that has ended are over and say so; a router reply goes on', () => {
  const registry = new RunRegistry();
  registry.bind('desktop-1-a', 'first');
  registry.bind('router-1-b', 'second');
  const send = vi.fn();
  new EventForwarding({
    registry,
    send,
    isGatewayReady: () => false,
    clearModelCooldown: () => {},
    onAnswer: () => {},
  }).endLostRuns();

  expect(registry.runningTaskIds()).toEqual(['second']);
  expect(send.mock.calls).toEqual([
    ['agent:message', expect.objectContaining({ type: 'error', sessionKey: 'first' })],
  ]);
});
