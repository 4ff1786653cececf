/*
 * Checks that requests and one-way messages reach their handlers only from the top frame of our
 * own page. Each row plays one sender through both kinds of channel.
 */
import { type IpcMainInvokeEvent, ipcMain } from 'electron';
import { expect, test, vi } from 'vitest';
import { handle, listen } from './channels';

vi.mock('./window', () => ({
  getMainWindow: () => null,
  getRendererUrl: () => 'http://127.0.0.1:4100/index.html',
}));

/**
 * The fragment differs from the renderer's address on purpose: it is still the same page.
 */
const own = { url: 'http://127.0.0.1:4100/index.html#chat', parent: null };

test.each([
  ['our own page', own, true],
  ['a foreign page', { url: 'https://example.com/', parent: null }, false],
  ['a frame within our page', { url: own.url, parent: own }, false],
  ['a page that has gone', null, false],
])('%s is heard: %s', async (_who, senderFrame, isHeard) => {
  const answers = vi.spyOn(ipcMain, 'handle').mockImplementation(() => {});
  const heard = vi.fn(() => ({ connected: true }));
  handle('agent:status', heard);
  const end = listen('permissions:show-setup', heard);
  const event = { senderFrame } as IpcMainInvokeEvent;

  // The wrapper throws at once when it refuses; the async function turns that into a rejection.
  const asking = (async () => answers.mock.lastCall![1](event))();
  if (isHeard) await expect(asking).resolves.toEqual({ connected: true });
  else await expect(asking).rejects.toThrow('refused');
  ipcMain.emit('permissions:show-setup', event);
  end();
  ipcMain.emit('permissions:show-setup', event);
  // One request and one message make two; the message after `end()` must not count.
  expect(heard).toHaveBeenCalledTimes(isHeard ? 2 : 0);
});
