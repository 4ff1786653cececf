import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { app, type BrowserWindow, screen } from 'electron';
import type { Events } from '../../../bridge/define';
import type { recordingWidget } from '../../../bridge/recording-widget';
import { listen, safeSend } from '../../shell/channels';
import { stayInDock } from '../../shell/dock';
import { listenTo, logoData, openFloatingWindow } from '../../shell/floating-window';
import { isQuitting } from '../../shell/quitting';
import { focusMainWindow, getMainWindow } from '../../shell/window';
import { writeFileWhole } from '../../shell/write-file';
import { getWidgetHtml } from './widget-page';

/** The capsule, and a margin around it that nothing is drawn on. */
const SIZE = { width: 38 + 2 * 16, height: 120 + 2 * 16 };
const EDGE_MARGIN = 12;
/** A window that is being dragged moves many times. */
const SAVE_DELAY_MS = 200;

let widget: BrowserWindow | undefined;

export function registerWidgetChannels(): void {
  listen('meetings:widget:audioLevel', (level) => tell('audio-level', level));
  listen('meetings:widget:paused', (paused) => tell('paused-state', paused));
  listen('meetings:widget:elapsed', (seconds) => tell('elapsed', seconds));

  const hear = (channel: string, react: () => void) => listenTo(() => widget, channel, react);
  hear('recording-widget:click', focusMainWindow);
  hear('recording-widget:pause', () => safeSend('recording:pause-from-widget'));
  hear('recording-widget:resume', () => {
    safeSend('recording:resume-from-widget');
    focusMainWindow();
  });
  hear('recording-widget:stop', () => {
    safeSend('recording:stop-from-widget');
    focusMainWindow();
  });
}

/** Sends the widget's page an event; without a widget it is dropped. */
function tell<Name extends keyof Events<typeof recordingWidget>>(
  name: Name,
  value: Events<typeof recordingWidget>[Name],
): void {
  if (widget && !widget.isDestroyed()) widget.webContents.send(name, value);
}

/** Floats over every other window while something records, and never takes the keyboard. */
export function showRecordingWidget(): void {
  if (widget) return;
  const window = openFloatingWindow({
    ...SIZE,
    ...widgetPlace(),
    preload: 'recording-widget-preload',
    html: getWidgetHtml(logoData()),
    transparent: true,
    hasShadow: false,
    focusable: false,
    roundedCorners: false,
  });
  widget = window;
  const forget = rememberMoves(window);
  const release = keepMainWindow();
  window.on('closed', () => {
    forget();
    release();
    if (widget === window) widget = undefined;
  });
  getMainWindow()?.showInactive();
  stayInDock();
}

export function hideRecordingWidget(): void {
  widget?.close();
}

const positionFile = () => join(app.getPath('userData'), 'widget-position.json');

/** Where the user left it, unless that screen is gone; else at the right edge. */
export function widgetPlace(): { x: number; y: number } {
  const { width, height } = screen.getPrimaryDisplay().workAreaSize;
  const saved = savedPlace();
  if (saved && isOnScreen(saved)) return saved;
  return {
    x: width - SIZE.width - EDGE_MARGIN,
    y: Math.round(height / 2 - SIZE.height / 2),
  };
}

function savedPlace(): { x: number; y: number } | undefined {
  try {
    const { x, y } = JSON.parse(readFileSync(positionFile(), 'utf8'));
    return typeof x === 'number' && typeof y === 'number' ? { x, y } : undefined;
  } catch {
    return undefined;
  }
}

function isOnScreen({ x, y }: { x: number; y: number }): boolean {
  const [centreX, centreY] = [x + SIZE.width / 2, y + SIZE.height / 2];
  return screen.getAllDisplays().some(({ bounds }) => {
    const [right, bottom] = [bounds.x + bounds.width, bounds.y + bounds.height];
    return centreX > bounds.x && centreX < right && centreY > bounds.y && centreY < bottom;
  });
}

function rememberMoves(window: BrowserWindow): () => void {
  let timer: NodeJS.Timeout | undefined;
  window.on('move', () => {
    const [x, y] = window.getPosition();
    clearTimeout(timer);
    timer = setTimeout(() => {
      try {
        writeFileWhole(positionFile(), JSON.stringify({ x, y }));
      } catch (error) {
        console.warn("The recording widget's place can't be kept:", error);
      }
    }, SAVE_DELAY_MS);
  });
  return () => clearTimeout(timer);
}

/** The main window's page holds the recording: until that is over, closing the window hides it. */
function keepMainWindow(): () => void {
  const window = getMainWindow();
  const hide = (event: Electron.Event) => {
    // On a Mac closing it hides it anyway, once it no longer fills the screen.
    if (process.platform === 'darwin' || isQuitting()) return;
    event.preventDefault();
    window?.hide();
  };
  window?.on('close', hide);
  window?.once('closed', hideRecordingWidget);
  // Behind other windows it still has to tell how loud it is.
  window?.webContents.setBackgroundThrottling(false);
  return () => {
    window?.off('close', hide);
    window?.off('closed', hideRecordingWidget);
    if (window?.isDestroyed() === false) window.webContents.setBackgroundThrottling(true);
  };
}
