import { resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { BrowserWindowConstructorOptions, NativeImage, Rectangle } from 'electron';
import { newPage } from './browser';
import { PlatformObject } from './emitter';
import { WebContentsStandIn } from './web-contents';

const events = [
  'close',
  'closed',
  'ready-to-show',
  'show',
  'hide',
  'focus',
  'blur',
  'minimize',
  'restore',
  'maximize',
  'unmaximize',
  'enter-full-screen',
  'leave-full-screen',
  'move',
  'resize',
  'page-title-updated',
] as const;

const offScreen = { left: -16_000, top: 0 };

const windows = new Set<BrowserWindow>();
let onLastClosed = () => {};
export function whenAllClosed(react: () => void): void {
  onLastClosed = react;
}

type State = 'normal' | 'minimized' | 'maximized' | 'fullscreen';

export class BrowserWindow extends PlatformObject {
  readonly id: number;
  readonly webContents: WebContentsStandIn;
  private bounds: Rectangle;
  private state: State = 'normal';
  private visible = false;
  private destroyed = false;
  private readonly windowId: Promise<number>;

  static getAllWindows(): BrowserWindow[] {
    return [...windows];
  }

  static fromWebContents(contents: unknown): BrowserWindow | null {
    return [...windows].find((window) => window.webContents === contents) ?? null;
  }

  static getFocusedWindow(): BrowserWindow | null {
    return [...windows].find((window) => window.visible) ?? null;
  }

  constructor(options: BrowserWindowConstructorOptions = {}) {
    super('BrowserWindow', events);
    const { width = 800, height = 600, x = 0, y = 0, webPreferences = {} } = options;
    const { preload, partition, contextIsolation, nodeIntegration, sandbox } = webPreferences;
    if (contextIsolation === false || nodeIntegration || sandbox === false)
      throw new Error('The Electron stand-in runs pages isolated and in the sandbox only.');
    this.bounds = { x, y, width, height };
    const page = newPage();
    this.webContents = new WebContentsStandIn(page, preload, partition);
    this.id = this.webContents.id;
    this.windowId = page.then(async ({ send, targetId }) => {
      const answer = await send<{ windowId: number }>('Browser.getWindowForTarget', { targetId });
      return answer.windowId;
    });
    this.windowId.catch(() => {});
    windows.add(this);
    this.webContents.once('destroyed', () => this.gone());
    this.webContents.once('did-finish-load', () => this.emit('ready-to-show'));
    this.place();
    if (options.show !== false) this.show();
  }

  loadURL(url: string): Promise<void> {
    return this.webContents.loadURL(url);
  }

  loadFile(path: string, { search = '', hash = '' } = {}): Promise<void> {
    const url = pathToFileURL(resolve(path));
    return this.loadURL(Object.assign(url, { search, hash }).href);
  }

  show(): void {
    this.showInactive();
    this.focus();
  }

  showInactive(): void {
    const wasVisible = this.visible;
    this.visible = true;
    this.place();
    if (!wasVisible) this.emit('show');
  }

  hide(): void {
    if (!this.visible) return;
    this.visible = false;
    this.place();
    this.emit('hide');
  }

  focus(): void {
    if (this.visible) this.webContents.command('Page.bringToFront').catch(() => {});
  }

  isVisible(): boolean {
    return this.visible;
  }

  getBounds(): Rectangle {
    return { ...this.bounds };
  }

  setBounds(bounds: Partial<Rectangle>): void {
    this.bounds = { ...this.bounds, ...bounds };
    this.place();
  }

  minimize(): void {
    this.enter('minimized', 'minimize');
  }

  isMinimized(): boolean {
    return this.state === 'minimized';
  }

  restore(): void {
    if (this.isMinimized()) this.enter('normal', 'restore');
  }

  maximize(): void {
    this.visible = true;
    this.enter('maximized', 'maximize');
  }

  isMaximized(): boolean {
    return this.state === 'maximized';
  }

  unmaximize(): void {
    if (this.isMaximized()) this.enter('normal', 'unmaximize');
  }

  setFullScreen(on: boolean): void {
    if (on) this.enter('fullscreen', 'enter-full-screen');
    else if (this.isFullScreen()) this.enter('normal', 'leave-full-screen');
  }

  isFullScreen(): boolean {
    return this.state === 'fullscreen';
  }

  setIcon(_icon: NativeImage | string): void {}

  isDestroyed(): boolean {
    return this.destroyed;
  }

  close(): void {
    if (this.destroyed || !this.allows('close')) return;
    this.destroy();
  }

  destroy(): void {
    if (this.destroyed) return;
    this.webContents.command('Page.close').catch(() => {});
    this.gone();
  }

  /** Takes the window out of the application's count of its windows. */
  unlist(): void {
    windows.delete(this);
  }

  private enter(state: State, event: string): void {
    if (this.state === state) return;
    this.state = state;
    this.place();
    this.emit(event);
  }

  /** Brings Chromium's window to where this one says it is. */
  private place(): void {
    const { x, y, width, height } = this.bounds;
    const position = this.visible ? { left: x, top: y } : offScreen;
    const state = this.visible ? this.state : 'normal';
    void this.windowId
      .then(async (windowId) => {
        const set = (bounds: object) =>
          this.webContents.command('Browser.setWindowBounds', { windowId, bounds });
        // Chromium changes the place only of a window in its normal state.
        await set({ windowState: 'normal' });
        if (state === 'normal') await set({ ...position, width, height });
        else await set({ windowState: state });
      })
      .catch((error: Error) => {
        if (!this.destroyed) console.error(`The window can't be placed: ${error.message}`);
      });
  }

  private gone(): void {
    if (this.destroyed) return;
    this.destroyed = true;
    this.visible = false;
    const wasListed = windows.delete(this);
    this.emit('closed');
    if (wasListed && windows.size === 0) onLastClosed();
  }
}
