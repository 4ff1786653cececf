import { EventEmitter } from 'node:events';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { GatewayEmitter, GatewayEventMap } from './gateway-events';
import { GatewayLink } from './gateway-link';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

test.each([
  ['the connection stands', 3_000, (client: GatewayEmitter) => client.emit('connected')],
  ['8 seconds are over', 8_000, () => {}],
  ['the user stops it', 3_000, (_client: GatewayEmitter, abort: AbortController) => abort.abort()],
])('a message waits for the gateway until %s', async (_, endsAt, act) => {
  const events = new EventEmitter<GatewayEventMap>();
  const client = Object.assign(events, {
    connect: async () => true as const,
    disconnect: () => {},
    isConnected: () => false,
  });
  const abort = new AbortController();
  const goOn = vi.fn();
  void new GatewayLink(client, 'token', () => {}).untilOpen(abort.signal).then(goOn);

  await vi.advanceTimersByTimeAsync(endsAt - 1);
  expect(goOn).not.toHaveBeenCalled();
  act(events, abort);
  await vi.advanceTimersByTimeAsync(1);
  expect(goOn).toHaveBeenCalled();
  expect([events.listenerCount('connected'), vi.getTimerCount()]).toEqual([0, 0]);
});
