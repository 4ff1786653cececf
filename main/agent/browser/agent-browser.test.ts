import { EventEmitter } from 'node:events';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { GatewayEmitter, GatewayEventMap } from '../gateway/gateway-events';
import { AgentBrowser } from './agent-browser';

const area = { x: 0, y: 0, width: 900, height: 800 };
const show = vi.fn(async () => true);
const send = vi.fn();
let close = () => {};
let client: GatewayEmitter;
let browser: AgentBrowser;
beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  client = new EventEmitter<GatewayEventMap>();
  browser = new AgentBrowser({
    window: { show, noticeClosing: (onClosed) => (close = onClosed), ignoreClosing: () => {} },
    registry: { conversationOf: (runId) => (runId === 'r' ? 'x' : undefined) },
    send,
    area: () => area,
  });
  browser.listenTo(client);
});
afterEach(() => vi.useRealTimers());

async function act(runId: string, details: object = {}) {
  client.emit('browser-action', { tool: 'browser', runId, ...details });
  await vi.advanceTimersByTimeAsync(1_500);
}

test("a run's browser is announced and shown once, and again after it was closed", async () => {
  await act('r', { actionType: 'navigate', target: 'a.com' });
  await act('r', { actionType: 'scroll' });
  expect(show).toHaveBeenCalledExactlyOnceWith(area);
  const notice = { type: 'progress', content: 'Opening a.com', data: { browserAction: true } };
  expect(send).toHaveBeenCalledExactlyOnceWith('agent:message', {
    ...notice,
    runId: 'r',
    sessionKey: 'x',
  });
  close();
  await act('r');
  expect(show).toHaveBeenCalledTimes(2);
});

test('a browser that opens slowly is shown with the next step', async () => {
  show.mockResolvedValueOnce(false);
  await act('r');
  await act('r');
  expect([show.mock.calls.length, send.mock.calls.length]).toEqual([2, 1]);
});

test("a routine's browser is shown, and no conversation hears of it", async () => {
  await act('routine');
  expect([show.mock.calls.length, send.mock.calls.length]).toEqual([1, 0]);
});

test('a browser that opens is waited for; one that is not there is not reported as shown', async () => {
  show.mockResolvedValue(false);
  await expect(browser.show()).rejects.toThrow('not open');
  client.emit('browser-action', { tool: 'browser', runId: 'r' });
  const shown = browser.show();
  await vi.advanceTimersByTimeAsync(3_000);
  show.mockResolvedValue(true);
  await vi.advanceTimersByTimeAsync(1_500);
  await expect(shown).resolves.toBeUndefined();
});
