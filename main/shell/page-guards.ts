import { type BrowserWindow, type Session, systemPreferences } from 'electron';
import { PRODUCT_VIDEOS } from '../../bridge/shared/product-videos';
import { openOutside } from './open-outside';

/** Whether an address belongs to the page whose base address is `pageUrl`. */
export function isSamePage(url: string, pageUrl: string | null): boolean {
  if (!pageUrl) return false;
  try {
    const [address, page] = [new URL(url), new URL(pageUrl)];
    // Every file has the origin "null"; there the page is one certain file.
    return page.protocol === 'file:'
      ? address.protocol === 'file:' && address.pathname === page.pathname
      : address.origin === page.origin;
  } catch {
    return false;
  }
}

/**
 * Keeps the window on our own page: it carries the bridge, so no other page may ever load in it.
 * Links that want a window of their own go to the system's browser or mail program.
 */
export function guardNavigation(window: BrowserWindow, pageUrl: () => string | null): void {
  const refuseForeign = (event: { url: string; preventDefault: () => void }) => {
    if (isSamePage(event.url, pageUrl())) return;
    event.preventDefault();
    console.warn('Blocked the window from leaving its page');
  };
  window.webContents.on('will-navigate', refuseForeign);
  window.webContents.on('will-redirect', (event) => {
    // Embedded films have no bridge, and the page's own rules say where they may come from.
    if (event.isMainFrame) refuseForeign(event);
  });
  window.webContents.setWindowOpenHandler(({ url }) => {
    openOutside(url, ['https:', 'http:', 'mailto:']).catch((error) =>
      console.warn('Could not open the link:', error),
    );
    return { action: 'deny' };
  });
}

/** What a page asks for to record a call: the microphone, and what the computer plays. */
const SOUND = ['media', 'microphone', 'display-capture'];

/** The computer's sound comes only with a picture, which is one of our own window. */
const isSound = (permission: string, type = 'audio') =>
  SOUND.includes(permission) && (type === 'audio' || permission === 'display-capture');

/**
 * The page may record sound, and nothing else that a page can ask for. The films that it embeds may
 * fill the screen.
 */
export function guardPermissions(
  session: Session,
  pageUrl: () => string | null,
  films = Object.values(PRODUCT_VIDEOS),
): void {
  const isForFilm = (permission: string, url: string) =>
    ['fullscreen', 'mediaKeySystem'].includes(permission) &&
    films.some((film) => film && isSamePage(url, film));
  session.setPermissionCheckHandler((_contents, permission, origin, details) => {
    if (isForFilm(permission, origin)) return true;
    return isSound(permission, details.mediaType) && isSamePage(origin, pageUrl());
  });
  session.setPermissionRequestHandler((_contents, permission, answer, details) => {
    if (isForFilm(permission, details.requestingUrl)) return answer(true);
    const mediaTypes = 'mediaTypes' in details ? (details.mediaTypes ?? []) : [];
    const asksForSound =
      isSound(permission) &&
      mediaTypes.every((type) => isSound(permission, type)) &&
      isSamePage(details.requestingUrl, pageUrl());
    if (!asksForSound) return answer(false);
    microphoneAllowed().then(answer, () => answer(false));
  });
}

async function microphoneAllowed(): Promise<boolean> {
  if (process.platform !== 'darwin') return true;
  const status = systemPreferences.getMediaAccessStatus('microphone');
  console.log('[Permissions] Microphone status:', status);
  if (status === 'denied') {
    console.warn('[Permissions] Microphone access denied at system level');
    return false;
  }
  return status === 'not-determined' ? systemPreferences.askForMediaAccess('microphone') : true;
}
