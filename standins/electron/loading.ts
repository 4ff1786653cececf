/*
 * Turns the browser's protocol events into Electron's loading events and settles the promise of
 * the application's latest request. `load` sends the request and keeps it in `current`; `allows`
 * puts navigations to the listeners, and `hear` follows what the page then does. A load event ends
 * the request well through `finish`, a failed answer ends it through `fail`. At most one request
 * is pending, and `ours` lets its first navigation pass unasked.
 */
import type { WebContents } from 'electron';
import { makeEvent } from './emitter';
import type { Frames } from './frames';

type Command = <T>(method: string, params?: object) => Promise<T>;

interface Frame {
  id: string;
  parentId?: string;
  url: string;
  urlFragment?: string;
  unreachableUrl?: string;
}

/** The net errors a caller is likely to tell apart, by Chromium's numbers. */
const errorNumbers: Record<string, number> = {
  ERR_FAILED: -2,
  ERR_ABORTED: -3,
  ERR_TIMED_OUT: -7,
  ERR_ACCESS_DENIED: -10,
  ERR_FILE_NOT_FOUND: -6,
  ERR_BLOCKED_BY_CLIENT: -20,
  ERR_CONNECTION_RESET: -101,
  ERR_CONNECTION_REFUSED: -102,
  ERR_NAME_NOT_RESOLVED: -105,
  ERR_INTERNET_DISCONNECTED: -106,
  ERR_ADDRESS_UNREACHABLE: -109,
  ERR_CONNECTION_TIMED_OUT: -118,
  ERR_INVALID_URL: -300,
};

/** What a page loads: asked for by the application, or by the page and its links. */
export class Loading {
  /**
   * True from the main frame's arrival at an address until its load event, so not yet while the
   * request is under way.
   */
  busy = false;
  /** True while the page is on its way to another address. */
  leaving = false;
  /** True from the application's own request to load until Chromium acts on it. */
  private ours = false;
  /**
   * Whether the main frame last arrived at an error page; `errorShown` adds that this page has
   * finished loading since the last `load`.
   */
  private showsError = false;
  private errorShown = false;
  private onErrorPage: (() => void) | undefined;
  private current: { url: string; resolve(): void; reject(error: Error): void } | undefined;

  constructor(
    private readonly contents: WebContents,
    private readonly frames: Frames,
    private readonly command: Command,
  ) {}

  load(url: string): Promise<void> {
    // A request still pending is reported and rejected before the new one takes its place.
    this.fail('ERR_ABORTED');
    const loaded = new Promise<void>((resolve, reject) => {
      this.current = { url, resolve, reject };
    });
    // A late answer to an earlier request finds another object in `current` and so can't fail the
    // newer one.
    const own = this.current;
    const fail = (code: string) => this.current === own && this.fail(code);
    this.ours = true;
    this.showsError = false;
    this.errorShown = false;
    this.command<{ errorText?: string }>('Page.navigate', { url }).then(
      ({ errorText }) => {
        const code = errorText?.replace('net::', '');
        // Chromium shows a page about the failure next, which would stop whatever loads before it.
        if (!code) return;
        // The answer and the error page's load event may come in either order: if the page is
        // already shown the request fails now, otherwise `finish` runs the stored callback. An
        // aborted load doesn't wait for a page.
        if (code === 'ERR_ABORTED' || this.errorShown) fail(code);
        else this.onErrorPage = () => fail(code);
      },
      (error: Error) => fail(/invalid URL/.test(error.message) ? 'ERR_INVALID_URL' : 'ERR_FAILED'),
    );
    // Callers may leave the promise alone; did-fail-load tells them as well.
    loaded.catch(() => {});
    return loaded;
  }

  reload(): void {
    this.ours = true;
    this.command('Page.reload').catch(() => {});
  }

  /**
   * Rejects the pending promise without a did-fail-load event, unlike `fail`.
   */
  stop(): void {
    this.current?.reject(loadError('ERR_FAILED', this.current.url));
    this.current = undefined;
  }

  /** Asks the application's listeners whether a frame may go to an address. */
  allows(frameId: string, url: string, redirected: boolean): boolean {
    const frame = this.frames.get(frameId);
    const isMainFrame = frame === this.frames.main;
    // The pass is good for one navigation: a redirect of the application's own request is still
    // put to the listeners.
    if (isMainFrame && this.ours && !redirected) {
      this.ours = false;
      return true;
    }
    const event = makeEvent({ url, frame, isMainFrame, isSameDocument: false, initiator: frame });
    const args = [url, false, isMainFrame];
    if (redirected) this.contents.emit('will-redirect', event, ...args);
    else {
      // Both events share one object, so preventing either keeps the main frame where it is.
      this.contents.emit('will-frame-navigate', event);
      if (isMainFrame) this.contents.emit('will-navigate', event, ...args);
    }
    if (event.defaultPrevented && isMainFrame) this.leaving = false;
    return !event.defaultPrevented;
  }

  hear(method: string, params: never): void {
    switch (method) {
      case 'Page.frameRequestedNavigation':
      case 'Page.frameStartedNavigating':
        this.leaving ||= this.isMain((params as { frameId: string }).frameId);
        return;
      case 'Page.frameNavigated':
        this.navigated((params as { frame: Frame }).frame);
        return;
      case 'Page.navigatedWithinDocument': {
        const { frameId, url } = params as { frameId: string; url: string };
        this.frames.moved(frameId, url);
        // A move within the document ends the main frame's departure; one in a child frame leaves
        // the flag as it was.
        this.leaving &&= !this.isMain(frameId);
        this.contents.emit('did-navigate-in-page', {}, url, this.isMain(frameId));
        return;
      }
      case 'Page.frameDetached': {
        const { frameId, reason } = params as { frameId: string; reason: string };
        // A frame detached for another reason, such as a swap to another process, stays known.
        if (reason === 'remove') this.frames.remove(frameId);
        return;
      }
      case 'Page.domContentEventFired':
        this.contents.emit('dom-ready', {});
        return;
      case 'Page.loadEventFired':
        this.finish();
    }
  }

  private isMain(frameId: string): boolean {
    return this.frames.get(frameId) === this.frames.main;
  }

  private navigated({ id, parentId, url, urlFragment = '', unreachableUrl }: Frame): void {
    if (!parentId) {
      this.leaving = false;
      this.showsError = unreachableUrl !== undefined;
    }
    if (unreachableUrl) {
      if (parentId) return;
      // With a request pending, the answer to Page.navigate brings the failure and its code;
      // reporting here too would tell listeners twice.
      if (!this.current) this.report('ERR_FAILED', unreachableUrl);
      return;
    }
    // The protocol gives the fragment apart from the address: `/a` and `#b` are joined to `/a#b`.
    this.frames.update({ id, parentId, url: url + urlFragment });
    this.contents.emit('did-frame-navigate', {}, url + urlFragment, 200, 'OK', !parentId);
    if (parentId) return;
    this.ours = false;
    this.busy = true;
    this.contents.emit('did-start-loading', {});
    this.contents.emit('did-navigate', {}, url + urlFragment, 200, 'OK');
  }

  private finish(): void {
    if (this.showsError) {
      this.errorShown = true;
      this.onErrorPage?.();
      this.onErrorPage = undefined;
    }
    // Neither a load event before the main frame has an address nor one from an error page counts
    // as success.
    if (!this.frames.main.url || this.showsError) return;
    this.busy = false;
    this.contents.emit('did-finish-load', {});
    this.contents.emit('did-stop-loading', {});
    this.current?.resolve();
    this.current = undefined;
  }

  private fail(code: string): void {
    const failed = this.current;
    if (!failed) return;
    // Cleared before listeners run, so one that calls `load` from did-fail-load finds nothing
    // pending to abort.
    this.current = undefined;
    this.ours = false;
    this.report(code, failed.url);
    failed.reject(loadError(code, failed.url));
  }

  private report(code: string, url: string): void {
    // A code missing from the table gets -2 as its number but keeps its own name.
    this.contents.emit('did-fail-load', {}, errorNumbers[code] ?? -2, code, url, true);
  }
}

function loadError(code: string, url: string): Error {
  const errno = errorNumbers[code] ?? -2;
  return Object.assign(new Error(`${code} (${errno}) loading '${url}'`), { code, errno, url });
}
