import { readFileSync } from 'node:fs';
import { BrowserWindow, type BrowserWindowConstructorOptions, ipcMain } from 'electron';
import { preloadNamed, resourceFile } from './paths';
import { isolatedPage } from './window';

interface FloatingWindow extends BrowserWindowConstructorOptions {
  /** The file in bridge/ that joins its page to this process. */
  preload: string;
  html: string;
}

/** A small window above all others, on every workspace, with a page that leads nowhere else. */
export function openFloatingWindow({ preload, html, ...options }: FloatingWindow): BrowserWindow {
  const window = new BrowserWindow({
    frame: false,
    alwaysOnTop: true,
    resizable: false,
    skipTaskbar: true,
    // macOS would spend the first click on bringing us to the front.
    acceptFirstMouse: true,
    ...options,
    webPreferences: { ...isolatedPage, preload: preloadNamed(preload) },
  });
  window.setVisibleOnAllWorkspaces(true, { visibleOnFullScreen: true });
  window.webContents.setWindowOpenHandler(() => ({ action: 'deny' }));
  window.webContents.on('will-navigate', (event) => event.preventDefault());
  window.loadURL(`data:text/html;charset=utf-8,${encodeURIComponent(html)}`).catch((error) => {
    if (!window.isDestroyed()) console.error('A small window failed to load:', error);
  });
  return window;
}

/** Hears a one-way channel of such a window's page, and of no other page. */
export function listenTo(
  window: () => BrowserWindow | undefined,
  channel: string,
  react: () => void,
): void {
  ipcMain.on(channel, ({ sender }) => {
    if (sender === window()?.webContents) react();
  });
}

/** The bird as an image that can stand in a page, or "". */
export function logoData(): string {
  const file = resourceFile('bird.png');
  return file ? `data:image/png;base64,${readFileSync(file, 'base64')}` : '';
}
