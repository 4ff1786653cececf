import { join } from 'node:path';
import { type Chromium, emptyPageName, startChromium } from './chromium';
import { findHidden, type NativeWindow } from './native-window';
import { userData } from './paths';
import { microphoneSwitches } from './sound';

/** One page of Chromium's, in a window of its own. */
export interface Page {
  targetId: string;
  /** The window as the window system knows it, off the screen from the start. */
  frame: Promise<NativeWindow | undefined>;
  send<T = unknown>(method: string, params?: object): Promise<T>;
  /** Without asking the page, which doesn't answer while it loads another one. */
  close(): Promise<unknown>;
  listen(listener: PageListener): void;
}

interface PageListener {
  onEvent(method: string, params: never): void;
  /** The page has closed, or its browser has ended. */
  onGone(): void;
}

interface AttachedTarget {
  sessionId: string;
  targetInfo: { targetId: string; url: string };
}

/** Command-line switches that the application adds before the browser starts. */
export const switches: string[] = [];

const mostStarts = 30;
const pauseBetweenStarts = 100;

let onFailure = () => {};
/** Hears that Chromium can't be started at all. */
export function whenBrowserFails(react: () => void): void {
  onFailure = react;
}

let chromium: Chromium | undefined;
/** Between Chromium's first window and its last one. */
let up = false;
let ending = false;
let closing = false;
let vainStarts = 0;
/** Windows that Chromium was asked for and that haven't appeared yet. */
let coming = 0;
let free: Page[] = [];
const waiting: ((page: Page) => void)[] = [];
const sessions = new Map<string, PageListener>();

/** Starts Chromium unless it runs. Its first window waits, hidden, for the application's. */
export function startBrowser(): void {
  if (chromium || closing) return;
  coming = 1;
  chromium = startChromium({
    profile: join(userData(), 'chromium'),
    switches: [...switches, ...microphoneSwitches()],
    onEvent: hear,
    onExit: ended,
  });
  const pages = { autoAttach: true, waitForDebuggerOnStart: true, flatten: true };
  chromium.send('Target.setAutoAttach', { ...pages, filter: [{ type: 'page' }] }).catch(() => {});
}

/** Resolves when Chromium has written its profile and is gone. */
export async function closeBrowser(): Promise<void> {
  closing = true;
  await chromium?.close();
}

/** The page of a new, hidden window. */
export function newPage(): Promise<Page> {
  startBrowser();
  const page = free.shift();
  if (page) return Promise.resolve(page);
  return new Promise((resolve) => {
    waiting.push(resolve);
    askForWindows();
  });
}

export function commandBrowser<T = unknown>(method: string, params?: object): Promise<T> {
  startBrowser();
  return chromium ? chromium.send<T>(method, params) : Promise.reject(new Error('Quitting'));
}

function askForWindows(): void {
  for (; up && coming < waiting.length; coming++) chromium?.openWindow();
}

function hear(method: string, params: never, sessionId?: string): void {
  if (sessionId) sessions.get(sessionId)?.onEvent(method, params);
  else if (method === 'Target.attachedToTarget') attach(params);
  else if (method === 'Target.detachedFromTarget') detach((params as AttachedTarget).sessionId);
}

function attach({ sessionId, targetInfo: { targetId, url } }: AttachedTarget): void {
  const browser = chromium!;
  const windowName = emptyPageName(url);
  if (!windowName) {
    // A page that opened a window past our scripts has no address yet; a browser driver's has.
    const unasked = url === '';
    browser.send('Runtime.runIfWaitingForDebugger', {}, sessionId).catch(() => {});
    browser
      .send(unasked ? 'Target.closeTarget' : 'Target.detachFromTarget', { targetId, sessionId })
      .catch(() => {});
    return;
  }
  up = true;
  vainStarts = 0;
  const page: Page = {
    targetId,
    frame: findHidden(windowName),
    send: (method, params) => browser.send(method, params, sessionId),
    close: () => browser.send('Target.closeTarget', { targetId }),
    listen: (listener) => void sessions.set(sessionId, listener),
  };
  settled(page).then(
    () => handOut(page),
    () => {},
  );
}

/** Waits for a new window's own first page: it would replace whatever is loaded before it. */
function settled(page: Page): Promise<void> {
  return new Promise((resolve, reject) => {
    page.listen({
      onEvent: (method) => method === 'Page.frameNavigated' && resolve(),
      onGone: () => reject(new Error('The window has closed')),
    });
    page.send('Page.enable').catch(reject);
    page.send('Runtime.runIfWaitingForDebugger').catch(reject);
    page
      .send<{ frameTree: { frame: { url: string } } }>('Page.getFrameTree')
      .then(({ frameTree }) => emptyPageName(frameTree.frame.url) && resolve(), reject);
  });
}

function handOut(page: Page): void {
  coming--;
  const next = waiting.shift();
  if (next) next(page);
  else free.push(page);
  askForWindows();
}

function detach(sessionId: string): void {
  const listener = sessions.get(sessionId);
  sessions.delete(sessionId);
  // Chromium ends with its last window. A window that is wanted by then needs a new one.
  if (up && sessions.size === 0) {
    up = false;
    ending = true;
    void chromium?.close();
  }
  listener?.onGone();
}

function ended(): void {
  const wasUp = up || ending;
  chromium = undefined;
  up = false;
  ending = false;
  free = [];
  for (const sessionId of [...sessions.keys()]) detach(sessionId);
  if (closing || waiting.length === 0) return;
  // The browser of an instance that has just ended may still hold the profile for a moment.
  if (wasUp) startBrowser();
  else if (++vainStarts < mostStarts) setTimeout(startBrowser, pauseBetweenStarts);
  else {
    console.error('Chromium ends as soon as it starts. Try it by hand, or set TINDRAL_CHROMIUM.');
    onFailure();
  }
}
