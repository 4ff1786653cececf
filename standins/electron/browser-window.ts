/*
 * Plays the part of Electron's BrowserWindow with a Chromium window driven by DevTools commands
 * and, where there is one, its native frame. The methods change the wanted bounds, visibility and
 * state at once and emit their events; place then brings the real window after them
 * asynchronously. The page, its window id and its frame arrive as promises, so work on them queues
 * until they are there. Closing by either side, the application or the page, ends in gone, which
 * takes the window off the shared list and reports when the last listed one has closed.
 */
import { resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { BrowserWindowConstructorOptions, NativeImage, Rectangle, Size } from 'electron';
import { newPage, type Page } from './browser';
import { PlatformObject } from './emitter';
import type { NativeWindow } from './native-window';
import { visibleParts } from './page-scripts';
import { screen } from './screen';
import { WebContentsStandIn } from './web-contents';

const events = [
  'close',
  'closed',
  'ready-to-show',
  'show',
  'hide',
  'minimize',
  'restore',
  'maximize',
  'unmaximize',
  'enter-full-screen',
  'leave-full-screen',
  'move',
] as const;

/**
 * For a window that mustn't be seen but has no native frame to hide.
 */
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
  private readonly smallest: Size;
  private state: State = 'normal';
  private visible = false;
  private focusable = true;
  private destroyed = false;
  private readonly page: Promise<Page>;
  private windowId: Promise<number>;
  /**
   * Whether the native window was last shown or hidden, so that show and hide are called only on a
   * change.
   */
  private mapped = false;
  /**
   * The placement that is still waiting to begin; undefined as soon as it reads the wanted values.
   */
  private placing: Promise<void> | undefined;
  /**
   * The state Chromium was last given, while state holds the one that is wanted.
   */
  private placedState: State = 'normal';

  static getAllWindows(): BrowserWindow[] {
    return [...windows];
  }

  static fromWebContents(contents: unknown): BrowserWindow | null {
    return [...windows].find((window) => window.webContents === contents) ?? null;
  }

  static getFocusedWindow(): BrowserWindow | null {
    // Focus isn't tracked: the answer is the first visible window in order of creation.
    return [...windows].find((window) => window.visible) ?? null;
  }

  constructor(options: BrowserWindowConstructorOptions = {}) {
    super('BrowserWindow', events);
    const { width = 800, height = 600, minWidth = 0, minHeight = 0, webPreferences = {} } = options;
    const { preload, partition, contextIsolation, nodeIntegration, sandbox } = webPreferences;
    if (contextIsolation === false || nodeIntegration || sandbox === false)
      throw new Error('The Electron stand-in runs pages isolated and in the sandbox only.');
    this.smallest = { width: minWidth, height: minHeight };
    const { workArea } = screen.getPrimaryDisplay();
    // Without a position the window is centred: in a work area 1920 wide that starts at 0, a width
    // of 800 gives x = 560.
    this.bounds = {
      x: options.x ?? Math.round(workArea.x + (workArea.width - width) / 2),
      y: options.y ?? Math.round(workArea.y + (workArea.height - height) / 2),
      width: Math.max(width, minWidth),
      height: Math.max(height, minHeight),
    };
    const page = newPage();
    this.page = page;
    this.webContents = new WebContentsStandIn(page, preload, partition);
    this.id = this.webContents.id;
    this.windowId = page.then(async ({ send, targetId }) => {
      const answer = await send<{ windowId: number }>('Browser.getWindowForTarget', { targetId });
      return answer.windowId;
    });
    // Keeps a failure from counting as an unhandled rejection; place reports it.
    this.windowId.catch(() => {});
    windows.add(this);
    // A close that begins in the page asks the same 'close' listeners, unless the window is
    // already destroyed.
    this.webContents.mayClose = () => this.destroyed || this.allows('close');
    this.webContents.once('destroyed', () => this.gone());
    this.webContents.once('did-finish-load', () => this.emit('ready-to-show'));
    const fixed = options.resizable === false;
    if (minWidth || minHeight || fixed)
      this.native((frame) => frame.limitSize(fixed ? this.bounds : this.smallest, fixed));
    if (options.parent) this.follow(options.parent as unknown as BrowserWindow);
    if (options.frame === false) {
      this.native((frame) => frame.removeFrame());
      if (options.movable !== false) this.letDrag();
    }
    if (options.transparent) this.webContents.on('did-finish-load', () => this.cutOut());
    if (options.focusable === false) {
      this.focusable = false;
      this.native((frame) => frame.refuseFocus());
    }
    if (options.alwaysOnTop) this.setAlwaysOnTop(true);
    if (options.skipTaskbar) this.setSkipTaskbar(true);
    this.place();
    if (options.show !== false) this.show();
  }

  loadURL(url: string): Promise<void> {
    return this.webContents.loadURL(url);
  }

  loadFile(path: string, { search = '', hash = '' } = {}): Promise<void> {
    const url = pathToFileURL(resolve(path));
    // Assigning to a URL object runs its setters, so search and hash are encoded and joined to the
    // address.
    return this.loadURL(Object.assign(url, { search, hash }).href);
  }

  show(): void {
    this.showInactive();
    this.focus();
  }

  showInactive(): void {
    // A window that is already visible is placed again but emits no second 'show'.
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
    if (this.visible && this.focusable)
      this.webContents.command('Page.bringToFront').catch(() => {});
  }

  setAlwaysOnTop(on: boolean): void {
    this.native((frame) => frame.setAlwaysOnTop(on));
  }

  setSkipTaskbar(on: boolean): void {
    this.native((frame) => frame.setSkipTaskbar(on));
  }

  setVisibleOnAllWorkspaces(on: boolean): void {
    this.native((frame) => frame.setOnEveryWorkspace(on));
  }

  setIgnoreMouseEvents(ignore: boolean): void {
    this.native((frame) => frame.setClickThrough(ignore));
  }

  isVisible(): boolean {
    return this.visible;
  }

  getBounds(): Rectangle {
    return { ...this.bounds };
  }

  getPosition(): number[] {
    return [this.bounds.x, this.bounds.y];
  }

  setBounds(bounds: Partial<Rectangle>): void {
    // Parts that aren't given keep their value, and the size stops at the minimum: with 800×600
    // and a minimum width of 400, a width of 300 gives 400×600.
    const { width, height, ...place } = { ...this.bounds, ...bounds };
    this.bounds = {
      ...place,
      width: Math.max(width, this.smallest.width),
      height: Math.max(height, this.smallest.height),
    };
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
    // Maximizing also brings up a hidden window, without a 'show' event.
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
    // Only this path asks the 'close' listeners; destroy can't be refused.
    if (this.destroyed || !this.allows('close')) return;
    this.destroy();
  }

  destroy(): void {
    if (this.destroyed) return;
    this.page.then((page) => page.close()).catch(() => {});
    // Doesn't wait for the page to close. When the page reports its end later, gone finds the
    // window destroyed and returns.
    this.gone();
  }

  /** Takes the window out of the application's count of its windows. */
  unlist(): void {
    // gone then finds the window missing from the list, so its end never counts as that of the
    // last window.
    windows.delete(this);
  }

  private enter(state: State, event: string): void {
    if (this.state === state) return;
    this.state = state;
    this.place();
    this.emit(event);
  }

  /** A child window stays above its parent and goes with it. */
  private follow(parent: BrowserWindow): void {
    const close = () => this.destroy();
    parent.once('closed', close);
    // A child that closes first takes its listener off the parent, which may live much longer.
    this.once('closed', () => parent.off('closed', close));
    // Nested, because setting the parent needs both native windows.
    parent.native((above) => this.native((frame) => frame.setParent(above)));
  }

  private letDrag(): void {
    // Drags are measured from where they began, and an offset of 0, 0 marks a new beginning. From
    // x = 100, offsets of 5 and then 12 give 105 and 112, not 117.
    let start = this.bounds;
    this.webContents.onDrag = ({ x, y }) => {
      if (!x && !y) start = this.bounds;
      this.setBounds({ x: start.x + x, y: start.y + y });
      if (x || y) this.emit('move');
    };
  }

  /** Chromium's windows have a ground. Where a page shows nothing, its window ends. */
  private async cutOut(): Promise<void> {
    const { webContents } = this;
    try {
      const color = { r: 0, g: 0, b: 0, a: 0 };
      // Must come before the screenshot, which would otherwise show the default ground where the
      // page shows nothing.
      await webContents.command('Emulation.setDefaultBackgroundColorOverride', { color });
      const { data } = await webContents.command<{ data: string }>('Page.captureScreenshot');
      // Sends the function's source to the page and calls it there with the picture. Base64
      // contains no quotes, so it fits between them.
      const parts = await webContents.executeJavaScript(`(${visibleParts})('${data}')`);
      this.native((frame) => frame.setShape(parts as Rectangle[]));
    } catch (error) {
      if (!this.destroyed) console.error(`The window can't be made transparent: ${error}`);
    }
  }

  private native(act: (frame: NativeWindow) => void): void {
    // Waits for the page and its frame, and does nothing where the window system offers no frame.
    void this.page.then(({ frame }) => frame).then((frame) => frame && act(frame));
  }

  /** Brings Chromium's window to where this one says it is. Changes made together are one move. */
  private place(): void {
    // A placement that hasn't begun will read the newest values, so setBounds followed by show
    // needs only one.
    if (this.placing) return;
    this.placing = this.windowId
      .then(async (windowId) => {
        const frame = await (await this.page).frame;
        // Cleared before the move, so a change made while it runs gets a placement of its own.
        this.placing = undefined;
        await this.move(windowId, frame);
      })
      .catch((error: Error) => {
        if (!this.destroyed) console.error(`The window can't be placed: ${error.message}`);
      });
  }

  private async move(windowId: number, frame: NativeWindow | undefined): Promise<void> {
    if (this.destroyed) return;
    const set = (bounds: object) =>
      this.webContents.command('Browser.setWindowBounds', { windowId, bounds });
    // Without a frame, a window manager is taken for granted and Chromium handles the states
    // itself.
    const managed = frame?.managed ?? true;
    // Where no window manager is there to minimize a window, it is hidden instead.
    const shown = this.visible && (managed || this.state !== 'minimized');
    if (!shown && frame) {
      if (this.mapped) frame.hide();
      this.mapped = false;
      return;
    }
    // Without a window manager, the bounds of a maximized or full-screen window are worked out
    // here and Chromium stays in its normal state.
    const { x, y, width, height } = managed ? this.bounds : this.boundsByState();
    const state = shown && managed ? this.state : 'normal';
    // Chromium changes the place only of a window in its normal state.
    if (this.placedState !== 'normal') await set({ windowState: 'normal' });
    await set({ ...(shown ? { left: x, top: y } : offScreen), width, height });
    if (frame && !this.mapped) frame.show();
    this.mapped = true;
    // A window's size and place are those of its frame; Chromium's are those of what is in it.
    const sides = shown && managed && state === 'normal' && (await frame?.sides());
    // Shrinks the content so that the frame ends up at the wanted bounds. For 800×600 at 100, 50,
    // with 30 above and 1 on the other sides, the content gets 798×569 at 101, 80.
    if (sides && sides.top + sides.left + sides.bottom > 0)
      await set({
        left: x + sides.left,
        top: y + sides.top,
        width: width - sides.left - sides.right,
        height: height - sides.top - sides.bottom,
      });
    // Comes last, as the bounds above can be set only in the normal state.
    if (state !== 'normal') await set({ windowState: state });
    this.placedState = state;
  }

  /** The place that a window manager would give the window. */
  private boundsByState(): Rectangle {
    const { workArea, bounds } = screen.getDisplayMatching(this.bounds);
    if (this.state === 'maximized') return workArea;
    return this.state === 'fullscreen' ? bounds : this.bounds;
  }

  private gone(): void {
    if (this.destroyed) return;
    // Set before 'closed' is emitted, so a listener sees a destroyed window and a repeated call
    // does nothing.
    this.destroyed = true;
    this.visible = false;
    // Taken off the list before 'closed', so listeners no longer find it among the windows, and
    // the last window's event comes before the report that all have closed.
    const wasListed = windows.delete(this);
    this.emit('closed');
    if (wasListed && windows.size === 0) onLastClosed();
  }
}
