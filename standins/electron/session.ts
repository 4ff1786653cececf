/*
 * Holds the application's permission and capture handlers for each session and puts Chromium's
 * questions to them. The session object only stores handlers; `askForCapture` and
 * `applyPermissions` look them up by session later. Capture is asked when a page wants it, whereas
 * permissions are asked beforehand for a page's address and passed to the browser as settings.
 * Pages share one default session, and sessions from `fromPartition` have handlers of their own.
 */
import type { ClearStorageDataOptions, Session, WebContents, WebFrameMain } from 'electron';
import { commandBrowser } from './browser';
import { originOf } from './frames';
import { protocolOf } from './protocol';
import { strict } from './strict';

type Check = NonNullable<Parameters<Session['setPermissionCheckHandler']>[0]>;
type Ask = NonNullable<Parameters<Session['setPermissionRequestHandler']>[0]>;
type DisplayMediaHandler = Parameters<Session['setDisplayMediaRequestHandler']>[0];

interface Handlers {
  check?: Check | null;
  ask?: Ask | null;
  displayMedia?: DisplayMediaHandler;
}

/**
 * Kept beside the session rather than on it, so that the application sees only the documented
 * members.
 */
const handlersOf = new WeakMap<Session, Handlers>();

function createSession(): Session {
  const handlers: Handlers = {};
  const session = strict<Session>('session', {
    // A getter, because `protocol` can be made only once this object exists. It must not be read
    // before `createSession` gets there.
    get protocol() {
      return protocol;
    },
    // A `null` replaces the earlier handler and later counts as none.
    setPermissionCheckHandler: (check: Check | null) => void Object.assign(handlers, { check }),
    setPermissionRequestHandler: (ask: Ask | null) => void Object.assign(handlers, { ask }),
    setDisplayMediaRequestHandler: (handler: DisplayMediaHandler) =>
      void Object.assign(handlers, { displayMedia: handler }),
    clearStorageData: async ({ storages }: ClearStorageDataOptions = {}) => {
      // Only exactly `['cookies']` passes; no list, or a longer one, is refused before anything is
      // cleared.
      if (storages?.join() !== 'cookies') throw new Error('The stand-in clears cookies only.');
      await commandBrowser('Storage.clearCookies');
    },
  });
  const protocol = protocolOf(session);
  handlersOf.set(session, handlers);
  return session;
}

export const defaultSession = createSession();
export const session = strict<typeof import('electron').session>('session', {
  defaultSession,
  /** For requests of the main process; no page can be opened in it. */
  fromPartition: createSession,
});

export function sessionOf(partition: string | undefined): Session {
  // An empty name counts as none and gets the default session.
  if (partition) throw new Error('The Electron stand-in has only the default session.');
  return defaultSession;
}

/** Asks the application what a page may capture. Chromium can only offer the page itself. */
export function askForCapture(
  of: Session,
  frame: WebFrameMain,
  sound: boolean,
  answer: (granted: boolean) => void,
): void {
  const request = {
    frame,
    securityOrigin: frame.origin,
    videoRequested: true,
    audioRequested: sound,
    userGesture: true,
  };
  // `createSession` enters its handlers for every session it returns, so one from there is always
  // found.
  const { displayMedia } = handlersOf.get(of)!;
  // Granted only if the handler names a video stream; an answer without one is a refusal, as is
  // having no handler.
  if (displayMedia) displayMedia(request, (streams) => answer(Boolean(streams?.video)));
  else answer(false);
}

/** Chromium's name of a permission, Electron's, and what Electron's handlers hear with it. */
const permissions: [string, string, ('audio' | 'video')?][] = [
  ['microphone', 'media', 'audio'],
  ['camera', 'media', 'video'],
  ['geolocation', 'geolocation'],
  ['notifications', 'notifications'],
  ['clipboard-read', 'clipboard-read'],
  ['midi', 'midi'],
];

/**
 * Chromium can't be answered in the moment a page asks, so the application's handlers are asked
 * when a page arrives, and Chromium is told their answers.
 */
export function applyPermissions(contents: WebContents, of: Session, url: string): void {
  const { check, ask } = handlersOf.get(of)!;
  const origin = originOf(url);
  // Pages at other addresses, such as files or the application's own schemes, are given no
  // settings.
  if (!/^https?:/.test(origin)) return;
  for (const [name, permission, media] of permissions) {
    // The camera adds `mediaType: 'video'`, while `midi` adds no such field.
    const details = { requestingUrl: url, isMainFrame: true, ...(media && { mediaType: media }) };
    // Nobody waits for the setting, so its failure is dropped here rather than left as an
    // unhandled rejection.
    const tell = (granted: boolean) =>
      commandBrowser('Browser.setPermission', {
        origin,
        permission: { name },
        setting: granted ? 'granted' : 'denied',
      }).catch(() => {});
    // The check comes first and its refusal is final: `ask` isn't called then. With no `ask` the
    // permission is granted, otherwise the setting waits until the handler calls back. Microphone
    // and camera are both `media` to the handlers, which therefore hear that name twice, with
    // different details.
    if (check && !check(contents, permission as never, origin, details as never)) void tell(false);
    else if (!ask) void tell(true);
    else
      ask(contents, permission as never, (granted) => void tell(granted), {
        ...details,
        ...(media && { mediaTypes: [media] }),
      } as never);
  }
}
