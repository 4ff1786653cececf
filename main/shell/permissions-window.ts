import { join } from 'node:path';
import { app, BrowserWindow, screen } from 'electron';
import { listen } from './channels';
import { guardNavigation } from './page-guards';
import { getRendererUrl, isolatedPage, resetMainWindowToSidebar } from './window';
import { writeFileWhole } from './write-file';

const SAFETY_TIMEOUT_MS = 5 * 60_000;

let permissionsWindow: BrowserWindow | null = null;

export function isPermissionsWindowOpen(): boolean {
  return permissionsWindow !== null;
}

/**
 * Covers the display under the pointer with the permissions setup. Ends when the setup is completed
 * or dismissed, when its window closes, or after five minutes; never fails.
 */
export function showPermissionsWindow(rendererUrl: string): Promise<void> {
  const { bounds } = screen.getDisplayNearestPoint(screen.getCursorScreenPoint());
  const window = new BrowserWindow({
    ...bounds,
    show: false,
    frame: false,
    transparent: true,
    hasShadow: false,
    resizable: false,
    movable: false,
    minimizable: false,
    maximizable: false,
    fullscreenable: false,
    alwaysOnTop: true,
    skipTaskbar: true,
    // Its user comes and goes between this and System Settings.
    acceptFirstMouse: true,
    webPreferences: isolatedPage,
  });
  permissionsWindow = window;
  window.setVisibleOnAllWorkspaces(true);
  guardNavigation(window, getRendererUrl);
  window.once('ready-to-show', () => window.show());
  window.webContents.on('did-fail-load', (_event, code, description) => {
    console.error('[PermissionsWindow] Failed to load:', code, description);
  });

  const finish = () => {
    markPermissionsSetupComplete();
    if (!window.isDestroyed()) window.destroy();
  };
  const timeout = setTimeout(() => {
    console.warn('[PermissionsWindow] Safety timeout — destroying after 5 min');
    finish();
  }, SAFETY_TIMEOUT_MS);
  const stopListening = [
    listen('permissions:set-ignore-mouse', (ignore) => {
      window.setIgnoreMouseEvents(ignore === true, { forward: ignore === true });
    }),
    listen('permissions:setup-dismiss', finish),
    listen('permissions:setup-complete', () => {
      try {
        resetMainWindowToSidebar();
      } catch (error) {
        console.error('[PermissionsWindow] Failed to resize main window:', error);
      }
      finish();
    }),
  ];

  return new Promise((resolve) => {
    window.once('closed', () => {
      clearTimeout(timeout);
      for (const stop of stopListening) stop();
      permissionsWindow = null;
      resolve();
    });
    window
      .loadURL(`${rendererUrl}${rendererUrl.includes('?') ? '&' : '?'}mode=permissions`)
      .catch(() => {});
  });
}

/** Notes when the setup was last completed, dismissed or given up. */
export function markPermissionsSetupComplete(): void {
  try {
    writeFileWhole(
      join(app.getPath('userData'), 'permissions-setup-completed'),
      new Date().toISOString(),
    );
  } catch (error) {
    console.error('[PermissionsWindow] Failed to write flag file:', error);
  }
}
