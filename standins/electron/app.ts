/*
 * Plays the part of Electron's app object on top of a separately started Chromium. The first
 * whenReady, or the first listener for 'ready', begins the only start: it launches the browser,
 * connects the display and then emits 'ready'. quit asks the listeners and windows and may be
 * refused, while exit asks nobody and ends the process once the browser has closed. Command-line
 * switches gather in an array shared with the browser module, so they must be added before the
 * start hands them over.
 */
import type { App } from 'electron';
import { closeBrowser, startBrowser, switches, whenBrowserFails } from './browser';
import { BrowserWindow, whenAllClosed } from './browser-window';
import { PlatformObject } from './emitter';
import { registerLinkScheme } from './link-scheme';
import { appPath, getPath, manifest, setPath, userData } from './paths';
import { connectDisplay } from './screen';
import { type InstanceLock, takeInstanceLock } from './single-instance';
import { strict } from './strict';

const events = [
  'ready',
  'activate',
  'window-all-closed',
  'before-quit',
  'will-quit',
  'quit',
  'open-url',
  'second-instance',
] as const;

class AppStandIn extends PlatformObject {
  readonly isPackaged = false;
  /** Only macOS has a dock, and Electron itself is there for macOS. */
  readonly dock = undefined;
  private displayName: string | undefined;
  private started: Promise<void> | undefined;
  private ready = false;
  private quitting = false;
  private lock: InstanceLock | undefined;

  readonly commandLine = strict<App['commandLine']>('app.commandLine', {
    appendSwitch: (name: string, value?: string) =>
      void switches.push(value === undefined ? `--${name}` : `--${name}=${value}`),
    // Compares only what stands before the equals sign, so "--lang=de" counts as the switch
    // "lang".
    hasSwitch: (name: string) => switches.some((entry) => entry.split('=')[0] === `--${name}`),
  });

  constructor() {
    super('app', events);
    // Listening for 'ready' is enough to start the application, even if nobody calls whenReady.
    this.on('newListener', (name) => {
      if (name === 'ready') void this.whenReady();
    });
  }

  get name(): string {
    return this.displayName ?? manifest().productName ?? manifest().name ?? 'Electron';
  }

  set name(name: string) {
    this.displayName = name;
  }

  getName = () => this.name;
  setName(name: string): void {
    this.name = name;
  }
  getVersion = () => manifest().version ?? '0.0.0';
  getAppPath = appPath;
  getPath = getPath;
  setPath = setPath;
  getLocale = () => Intl.DateTimeFormat().resolvedOptions().locale;
  setAppUserModelId(): void {}
  focus(): void {
    BrowserWindow.getAllWindows()[0]?.focus();
  }

  isReady(): boolean {
    return this.ready;
  }

  whenReady(): Promise<void> {
    // Later callers get the same promise, so the browser is started from here only once.
    this.started ??= this.start();
    return this.started;
  }

  disableHardwareAcceleration(): void {
    switches.push('--disable-gpu');
  }

  requestSingleInstanceLock(): boolean {
    // A call of a later instance waits for whenReady, so 'second-instance' can't come before
    // 'ready'. A refused lock stays undefined, and the next request tries again.
    this.lock ??= takeInstanceLock(userData(), (argv, folder) =>
      this.whenReady().then(() => this.emit('second-instance', {}, argv, folder, undefined)),
    );
    return this.lock !== undefined;
  }

  hasSingleInstanceLock(): boolean {
    return this.lock !== undefined;
  }

  releaseSingleInstanceLock(): void {
    this.lock?.release();
    this.lock = undefined;
  }

  setAsDefaultProtocolClient(scheme: string, path?: string, args?: string[]): boolean {
    return registerLinkScheme(scheme, this.name, path, args);
  }

  quit(): void {
    if (this.quitting) return;
    // A quit before the application is ready ends it without a word, as there is nothing to close.
    if (!this.ready) {
      this.exit();
      return;
    }
    // Set before any listener runs, so a quit from inside a listener returns at once and the last
    // window's closing starts no second quit.
    this.quitting = true;
    const closeAll = () => {
      // A window that refuses stays in the list, so the count isn't zero and the quit is called
      // off. Windows that have closed by then stay closed.
      for (const window of BrowserWindow.getAllWindows()) window.close();
      return BrowserWindow.getAllWindows().length === 0;
    };
    if (this.allows('before-quit') && closeAll() && this.allows('will-quit')) this.exit();
    else this.quitting = false;
  }

  exit(code = 0): void {
    this.quitting = true;
    for (const window of BrowserWindow.getAllWindows()) window.destroy();
    if (this.ready) this.emit('quit', {}, code);
    // The next start needs the profile and the lock, so both are given back first.
    void closeBrowser().finally(() => process.exit(code));
  }

  private async start(): Promise<void> {
    // What the script still does in its first turn counts for the start: switches, or quitting.
    await new Promise(setImmediate);
    // This promise never settles, so code that waits for whenReady doesn't run while the process
    // is ending.
    if (this.quitting) return new Promise(() => {});
    // Added only now, so that a name set in the script's first turn counts.
    switches.push(`--class=${this.name}`);
    whenBrowserFails(() => this.exit(1));
    startBrowser();
    // Chromium's pipe ends with its last window; the application doesn't.
    setInterval(() => {}, 2 ** 30);
    whenAllClosed(() => this.lastWindowClosed());
    // The first signal asks as quit does; another one while quitting ends the process with code 1.
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const)
      process.on(signal, () => (this.quitting ? process.exit(1) : this.quit()));
    await connectDisplay();
    // Comes before the event, so a listener for 'ready' that calls quit gets the full sequence and
    // not the early exit.
    this.ready = true;
    this.emit('ready', {}, {});
  }

  private lastWindowClosed(): void {
    if (this.quitting) return;
    // Without a listener the application quits; with one, the listener decides.
    if (this.listenerCount('window-all-closed') === 0) this.quit();
    else this.emit('window-all-closed');
  }
}

export const app = new AppStandIn() as unknown as App;
