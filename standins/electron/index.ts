/**
 * Takes the place of the module `electron` where Electron's executable can't be had: the same
 * names, on Node and the machine's Chromium. Importing it starts nothing.
 */
import type { AutoUpdater, Menu as ElectronMenu, Net } from 'electron';
import { PlatformObject } from './emitter';
import { netFetch, netRequest } from './protocol';
import { defaultSession } from './session';
import { strict } from './strict';

export { app } from './app';
export { BrowserWindow } from './browser-window';
export { dialog } from './dialog';
export { ipcMain } from './ipc-main';
export { nativeImage } from './native-image';
export { Notification } from './notification';
export { safeStorage } from './safe-storage';
export { screen } from './screen';
export { session } from './session';
export { clipboard, desktopCapturer, powerMonitor, shell, systemPreferences } from './system';

export const protocol = defaultSession.protocol;
export const net = strict<Net>('net', {
  fetch: netFetch,
  request: netRequest,
  isOnline: () => true,
});
/** Only macOS and Windows have an updater of the system's; others use its events. */
export const autoUpdater = new PlatformObject('autoUpdater', [
  'before-quit-for-update',
]) as unknown as AutoUpdater;
/** There is no menu bar to fill, and none to take away. */
export const Menu = strict<typeof ElectronMenu>('Menu', { setApplicationMenu: () => {} });
