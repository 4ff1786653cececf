import { type BrowserWindow, screen } from 'electron';
import { stayInDock } from '../../shell/dock';
import { listenTo, logoData, openFloatingWindow } from '../../shell/floating-window';
import { getMainWindow } from '../../shell/window';
import type { DetectionOverlay, OverlayRequest, OverlayWindow } from './overlay';
import { GROUND, getOverlayHtml } from './overlay-page';

const SIZE = { width: 304, height: 100 };
const MARGIN = { right: 16, top: 12 };

let overlayWindow: BrowserWindow | undefined;

/** Opens a card at the top right of the screen that the user works on, and leaves them the keyboard. */
export function openOverlayWindow(request: OverlayRequest, onClosed: () => void): OverlayWindow {
  const { workArea } = screen.getDisplayNearestPoint(screen.getCursorScreenPoint());
  const window = openFloatingWindow({
    ...SIZE,
    x: workArea.x + workArea.width - SIZE.width - MARGIN.right,
    y: workArea.y + MARGIN.top,
    preload: 'detection-overlay-preload',
    html: getOverlayHtml(request, logoData()),
    ...(process.platform === 'darwin' && { type: 'panel' }),
    backgroundColor: GROUND,
    show: false,
  });
  overlayWindow = window;
  window.showInactive();
  stayInDock();

  // There is nobody left to record for; and the application ends with its last window.
  const mainWindow = getMainWindow();
  const close = () => window.destroy();
  mainWindow?.once('closed', close);
  window.once('closed', () => {
    mainWindow?.off('closed', close);
    onClosed();
  });
  return { close };
}

/** Lets the user answer a card. */
export function registerOverlayChannels(overlay: DetectionOverlay): void {
  const hear = (channel: string, react: () => void) =>
    listenTo(() => overlayWindow, channel, react);
  hear('detection-overlay:record', () => overlay.record());
  hear('detection-overlay:join', () => overlay.join());
  hear('detection-overlay:dismiss', () => overlay.dismiss());
}
