import { app, BrowserWindow } from 'electron';
import { listen } from '../shell/channels';
import { isPermissionsWindowOpen, showPermissionsWindow } from '../shell/permissions-window';
import { createWindow, getMainWindow, getRendererUrl, showMainWindow } from '../shell/window';
import { setupIpcHandlers } from './channels';

let opening: Promise<void> | undefined;

/**
 * Makes the main window, hidden, and everything its page can ask for. Calls made while that is under
 * way share it.
 */
export function openMainWindow(): Promise<void> {
  opening ??= createWindow(setupIpcHandlers).finally(() => {
    opening = undefined;
  });
  return opening;
}

export function registerPermissionsSetup(): void {
  listen('permissions:show-setup', async () => {
    const url = getRendererUrl();
    if (isPermissionsWindowOpen() || !url) return;
    console.log('[Main] Showing permissions setup (on-demand)');
    await showPermissionsWindow(url);
    console.log('[Main] Permissions setup completed (on-demand)');
  });
}

/** macOS: choosing the running application again brings its window back. */
export function showWindowOnActivation(): void {
  app.on('activate', async () => {
    if (!getMainWindow()) {
      if (BrowserWindow.getAllWindows().length > 0) return;
      await openMainWindow();
    }
    showMainWindow();
  });
}
