import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { app, BrowserWindow, net, protocol, screen } from 'electron';
import { guardNavigation, guardPermissions } from './page-guards';
import { preloadScript, rendererDir, resourceFile } from './paths';
import { isQuitting } from './quitting';
import { startLocalServer } from './renderer-server';

const SIDEBAR_WIDTH = 600;
/** A page that crashes again sooner than this would do so for ever. */
const CRASH_AGAIN_MS = 10_000;

let mainWindow: BrowserWindow | null = null;
let rendererBaseUrl: string | null = null;

export function getMainWindow(): BrowserWindow | null {
  return mainWindow;
}

/** The address that the main window's page was loaded from; null before the first window. */
export function getRendererUrl(): string | null {
  return rendererBaseUrl;
}

export const isolatedPage = {
  preload: preloadScript,
  contextIsolation: true,
  sandbox: true,
  nodeIntegration: false,
} as const;

/**
 * Makes the main window, hidden, at the right edge of the screen, and starts loading its page.
 * `onCreated` runs before the page can send its first request.
 */
export async function createWindow(onCreated: () => void): Promise<void> {
  const page = await openPage();
  const window = new BrowserWindow({
    ...sidebarBounds(),
    minWidth: 400,
    minHeight: 400,
    show: false,
    icon: resourceFile('icon.png'),
    // Linux and Windows would spend a row of the sidebar on it; Alt shows it.
    autoHideMenuBar: true,
    backgroundColor: '#FFFCF9',
    webPreferences: isolatedPage,
    ...(process.platform === 'darwin' && {
      titleBarStyle: 'hidden',
      trafficLightPosition: { x: 12, y: 12 },
      vibrancy: 'sidebar',
    }),
  });
  mainWindow = window;
  rendererBaseUrl = page.url;

  guardPermissions(window.webContents.session, getRendererUrl);
  guardNavigation(window, getRendererUrl);
  window.on('close', (event) => {
    if (process.platform !== 'darwin' || isQuitting()) return;
    event.preventDefault();
    leaveFullScreen(window, () => window.hide());
  });
  reviveAfterCrash(window);
  window.on('closed', () => {
    if (mainWindow === window) mainWindow = null;
    page.close();
  });

  onCreated();
  window.loadURL(page.url).catch((error) => {
    if (!isQuitting()) console.error('The page failed to load:', error);
  });
}

/** An empty window helps nobody. */
function reviveAfterCrash(window: BrowserWindow): void {
  let revivedAt = 0;
  window.webContents.on('render-process-gone', (_event, { reason }) => {
    console.error(`[Main] The page has ended: ${reason}`);
    if (isQuitting() || reason === 'clean-exit' || Date.now() - revivedAt < CRASH_AGAIN_MS) return;
    revivedAt = Date.now();
    window.webContents.reload();
  });
}

async function openPage(): Promise<{ url: string; close: () => void }> {
  const developmentServer = app.isPackaged ? undefined : process.env.TINDRAL_RENDERER_URL;
  if (developmentServer) return { url: developmentServer, close: () => {} };
  try {
    const server = await startLocalServer(rendererDir, join(app.getPath('userData'), 'page-port'));
    const { port, pagePort } = server;
    if (port !== pagePort) leadTo(port, pagePort);
    const close = () => {
      server.close();
      if (port !== pagePort) protocol.unhandle('http');
    };
    return { url: `http://127.0.0.1:${pagePort}/index.html`, close };
  } catch (error) {
    console.error('[LocalServer] Failed to start, falling back to file://', error);
    return { url: pathToFileURL(join(rendererDir, 'index.html')).href, close: () => {} };
  }
}

/** Brings the page to its address while another program listens there: what it stores belongs to that. */
function leadTo(port: number, pagePort: number): void {
  console.warn(`[LocalServer] Another program has the page's port ${pagePort}`);
  const straight = { bypassCustomProtocolHandlers: true };
  protocol.handle('http', (request) => {
    const url = new URL(request.url);
    if (url.host !== `127.0.0.1:${pagePort}`) return net.fetch(request, straight);
    url.port = String(port);
    return net.fetch(url.href, straight);
  });
}

export function sidebarBounds() {
  const { x, y, width, height } = screen.getPrimaryDisplay().workArea;
  return { x: x + width - SIDEBAR_WIDTH, y, width: SIDEBAR_WIDTH, height };
}

export function showMainWindow(): void {
  if (!mainWindow) return;
  mainWindow.show();
  console.log('[Main] Window shown');
}

export function focusMainWindow(): void {
  if (mainWindow?.isMinimized()) mainWindow.restore();
  // On macOS, closing it has only hidden it.
  if (mainWindow?.isVisible() === false) mainWindow.show();
  mainWindow?.focus();
}

export function maximizeMainWindow(): void {
  if (mainWindow && !mainWindow.isDestroyed()) mainWindow.maximize();
}

export function restoreSidebar(): void {
  if (!mainWindow || mainWindow.isDestroyed()) return;
  if (mainWindow.isMaximized()) mainWindow.unmaximize();
  mainWindow.setBounds(sidebarBounds());
}

export function resetMainWindowToSidebar(): void {
  if (mainWindow) leaveFullScreen(mainWindow, restoreSidebar);
}

/**
 * Goes on once the window no longer fills the screen, which takes macOS a moment: hidden before, it
 * would leave a black screen, and a new place would be forgotten.
 */
export function leaveFullScreen(window: BrowserWindow, goOn: () => void): void {
  if (!window.isFullScreen()) {
    goOn();
    return;
  }
  // Windows tells of it while it is still about it.
  window.once('leave-full-screen', () => setImmediate(() => window.isDestroyed() || goOn()));
  window.setFullScreen(false);
}
