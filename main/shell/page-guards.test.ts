import { EventEmitter } from 'node:events';
import { type BrowserWindow, type Session, shell } from 'electron';
import { expect, test, vi } from 'vitest';
import { guardNavigation, guardPermissions, isSamePage } from './page-guards';

const served = 'http://127.0.0.1:4100/index.html';
const file = 'file:///opt/app/renderer/index.html';

test.each([
  [served, 'http://127.0.0.1:4100/', true],
  [served, 'http://127.0.0.1:4100/index.html?mode=permissions#top', true],
  [served, 'http://127.0.0.1:4100.example.com/', false],
  [served, 'http://127.0.0.1:4100@example.com/', false],
  [served, 'http://127.0.0.1:4101/', false],
  [served, 'about:blank', false],
  [served, 'no address', false],
  [file, 'file:///opt/app/renderer/index.html?mode=permissions', true],
  [file, 'file:///home/user/stranger.html', false],
  [null, served, false],
])('of the page %s, %s is part: %s', (page, url, same) => {
  expect(isSamePage(url, page)).toBe(same);
});

test.each([
  ['the microphone', served, 'media', 'audio', true],
  ['the computer’s sound', served, 'display-capture', 'video', true],
  ['the camera', served, 'media', 'video', false],
  ['the place', served, 'geolocation', undefined, false],
  ['the clipboard', served, 'clipboard-read', undefined, false],
  ['the whole screen', served, 'fullscreen', undefined, false],
  ['the whole screen for a film', 'https://films.example/', 'fullscreen', undefined, true],
  ['the microphone for a film', 'https://films.example/', 'media', 'audio', false],
  ['the microphone for another page', 'https://example.com/', 'media', 'audio', false],
])('a page may use %s (%s): %s', async (_what, url, permission, media, allowed) => {
  const session = { setPermissionCheckHandler: vi.fn(), setPermissionRequestHandler: vi.fn() };
  guardPermissions(session as unknown as Session, () => served, [
    '',
    'https://films.example/embed/7',
  ]);
  const [check] = session.setPermissionCheckHandler.mock.lastCall!;
  expect(check(null, permission, url, { mediaType: media })).toBe(allowed);

  const [ask] = session.setPermissionRequestHandler.mock.lastCall!;
  const details = { requestingUrl: url, ...(media && { mediaTypes: [media] }) };
  const answer = await new Promise((resolve) => ask(null, permission, resolve, details));
  expect(answer).toBe(allowed);
});

test.each([
  ['will-navigate', `${served}#chat`, true, true],
  ['will-navigate', 'https://example.com/', true, false],
  ['will-redirect', 'https://example.com/', true, false],
  ['will-redirect', 'https://films.example/', false, true],
])('%s to %s (in the whole window: %s) goes on: %s', (name, url, isMainFrame, goesOn) => {
  const { webContents } = guardedWindow();
  const preventDefault = vi.fn();
  webContents.emit(name, { url, isMainFrame, preventDefault });
  expect(preventDefault).toHaveBeenCalledTimes(goesOn ? 0 : 1);
});

test('a link that wants a window gets the system’s browser or mail program, or nothing', () => {
  const open = vi.spyOn(shell, 'openExternal').mockResolvedValue();
  const { webContents } = guardedWindow();
  const [answer] = webContents.setWindowOpenHandler.mock.lastCall!;
  const links = ['https://example.com/', 'mailto:ada@example.com'];
  for (const url of [...links, 'file:///etc/passwd', 'tindral://x', served.slice(4)]) {
    expect(answer({ url })).toEqual({ action: 'deny' });
  }
  expect(open.mock.calls.flat()).toEqual(links);
});

function guardedWindow() {
  const webContents = Object.assign(new EventEmitter(), { setWindowOpenHandler: vi.fn() });
  guardNavigation({ webContents } as unknown as BrowserWindow, () => served);
  return { webContents };
}
