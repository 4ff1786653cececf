import { EventEmitter } from 'node:events';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { expect, test, vi } from 'vitest';
import { listener, request, send, sig, signal } from './define';
import { buildApi } from './expose';

test('the page asks, tells and hears through the channels of the table', async () => {
  const invoke = vi.fn(async (..._sent: unknown[]) => 'answer');
  const sendOut = vi.fn();
  const events = new EventEmitter();
  const ipc = Object.assign(events, { invoke, send: sendOut });
  const api = buildApi(
    {
      search: request(
        'leads:search',
        sig<(text: string, limit?: number) => string>(),
        (text: string, limit?: number) => [{ text, limit: limit ?? 10 }],
      ),
      window: { close: send('window:close', sig<(reason: string) => void>()) },
      onProgress: listener('progress', sig<(done: number) => void>()),
      onEnd: signal('end'),
    },
    ipc as never,
  );

  expect(await api.search('fintech')).toBe('answer');
  expect(invoke).toHaveBeenCalledWith('leads:search', { text: 'fintech', limit: 10 });
  api.window.close('done');
  expect(sendOut).toHaveBeenCalledWith('window:close', 'done');

  // The event itself would give the page a way to the channels.
  const [first, second, ended] = [vi.fn(), vi.fn(), vi.fn()];
  const stop = api.onProgress(first);
  api.onProgress(second);
  api.onEnd(ended);
  events.emit('progress', { sender: {} }, 1);
  stop();
  events.emit('progress', { sender: {} }, 2);
  events.emit('end', { sender: {} }, 'nothing');
  expect([first.mock.calls, second.mock.calls, ended.mock.calls]).toEqual([
    [[1]],
    [[1], [2]],
    [[]],
  ]);
});

test('the bridge lets go of a callback that has stopped listening', async () => {
  setFlagsFromString('--expose-gc');
  const collect: () => void = runInNewContext('gc');
  const api = buildApi({ onEnd: signal('end') }, new EventEmitter() as never);
  const listenTo = (chat: object) => api.onEnd(() => void chat);
  let chat: object | undefined = { messages: [] };
  const kept = new WeakRef(chat);
  const stop = listenTo(chat);
  chat = undefined;
  await new Promise(setImmediate);
  collect();
  expect(kept.deref()).toBeDefined();
  await new Promise(setImmediate);
  stop();
  collect();
  expect(kept.deref()).toBeUndefined();
  stop();
});
