import { BrowserWindow } from 'electron';
import type { Done } from '../../bridge/results';
import { messageOf } from '../../bridge/shared/message-of';
import { getApiClient } from '../backend/api-client';
import { safeSend } from '../shell/channels';
import { openOutside } from '../shell/open-outside';
import { outcomeOf } from '../shell/outcome';
import { getMainWindow } from '../shell/window';
import { getAuthService } from '../sign-in/auth-service';

const SIZE = { width: 500, height: 650 };
/** Long enough to see that it worked. */
const CLOSE_DELAY_MS = 800;

interface Service {
  name: 'gmail' | 'calendar';
  /** The path of the page on which the backend ends the consent. */
  callback: RegExp;
  onSuccess: (email: string) => void;
  onError: (error: string) => void;
  onCancelled: () => void;
}

export const gmail: Service = {
  name: 'gmail',
  callback: /\/oauth\/gmail\/callback/,
  onSuccess: () => safeSend('gmail:oauth-success'),
  onError: (error) => safeSend('gmail:oauth-error', error),
  onCancelled: () => safeSend('gmail:oauth-cancelled'),
};

export const calendar: Service = {
  name: 'calendar',
  callback: /^\/oauth\/calendar\/callback$/,
  onSuccess: (email) => safeSend('calendar:oauth-success', { email }),
  onError: (error) => safeSend('calendar:oauth-error', error),
  onCancelled: () => safeSend('calendar:oauth-cancelled'),
};

/**
 * Google's consent pages for one service, in a small window of their own. There is one window at a
 * time, so that an outcome always belongs to what the user is looking at.
 */
export class GoogleConsent {
  private window: BrowserWindow | null = null;
  /** For whom the window was opened, and which rights it asks for. */
  private purpose: string | undefined;
  private opening: Promise<unknown> = Promise.resolve();

  constructor(private readonly service: Service) {}

  /** Answers once the window is open; how the consent ends is told by an event. */
  open(authPath: string): Promise<Done> {
    // One after the other: the second click finds the window of the first.
    const opening = this.opening.then(() =>
      outcomeOf(
        () => this.bringUp(authPath),
        (reason) => this.log('could not begin:', reason),
      ),
    );
    this.opening = opening;
    return opening;
  }

  /** Whoever it was opened for has left. */
  close(): void {
    this.opening = Promise.resolve();
    this.letGo()?.destroy();
  }

  private async bringUp(authPath: string): Promise<Done> {
    const client = getApiClient();
    if (!client) return { success: false, error: 'API client not initialized' };
    const purpose = `${getAuthService()?.getUserId()} ${authPath}`;
    if (this.window && this.purpose === purpose) {
      this.window.focus();
      return { success: true };
    }
    // It was opened for somebody who has signed out since, or grants something else.
    this.letGo()?.destroy();

    const { auth_url: address } = await client.get<{ auth_url?: string }>(authPath);
    if (!address || !/^https?:/.test(address)) {
      return { success: false, error: 'The consent page has no address' };
    }
    this.log('Opening OAuth window');
    this.purpose = purpose;
    this.show(address);
    return { success: true };
  }

  private show(address: string): void {
    const parent = getMainWindow();
    const window = new BrowserWindow({
      ...SIZE,
      ...(parent && { parent, ...centredOver(parent) }),
      autoHideMenuBar: true,
      webPreferences: { contextIsolation: true, sandbox: true, nodeIntegration: false },
    });
    this.window = window;

    // The page on which it ends may be seen at more than one of these moments.
    const look = (url: string) => {
      const outcome = readOutcome(this.service, url);
      if (outcome) this.end(window, outcome);
    };
    window.webContents.on('will-redirect', ({ url, isMainFrame }) => isMainFrame && look(url));
    window.webContents.on('will-navigate', ({ url }) => look(url));
    window.webContents.on('did-navigate', (_event, url) => look(url));
    window.webContents.setWindowOpenHandler(({ url }) => {
      openOutside(url, ['https:']).catch((error) => this.log('a link failed:', messageOf(error)));
      return { action: 'deny' };
    });
    window.on('closed', () => {
      if (this.window !== window) return;
      this.letGo();
      this.log('OAuth window closed by user');
      this.service.onCancelled();
    });

    window.focus();
    window.loadURL(address).catch((error) => {
      // A page that leads on at once counts as aborted.
      if (error.code !== 'ERR_ABORTED') this.end(window, { error: 'page_unreachable' });
    });
  }

  private end(window: BrowserWindow, outcome: Outcome): void {
    if (this.window !== window) return;
    this.letGo();
    if ('error' in outcome) {
      this.log('OAuth error:', outcome.error);
      this.service.onError(outcome.error);
    } else {
      this.log('OAuth success');
      this.service.onSuccess(outcome.email);
    }
    setTimeout(() => window.isDestroyed() || window.close(), CLOSE_DELAY_MS);
  }

  /** From here on nothing that the window does counts. */
  private letGo(): BrowserWindow | null {
    const { window } = this;
    this.window = null;
    return window;
  }

  private log(...words: string[]): void {
    console.log(`[${this.service.name}:connect]`, ...words);
  }
}

type Outcome = { email: string } | { error: string };

/** How the consent ended, if this is the address it ends on. */
export function readOutcome(
  { name, callback }: Pick<Service, 'name' | 'callback'>,
  address: string,
): Outcome | null {
  const { pathname, searchParams } = new URL(address);
  if (!callback.test(pathname)) return null;
  return searchParams.get(name) === 'connected'
    ? { email: searchParams.get('email') ?? '' }
    : { error: searchParams.get('error') || 'oauth_failed' };
}

function centredOver(parent: BrowserWindow): { x: number; y: number } {
  const { x, y, width, height } = parent.getBounds();
  return {
    x: Math.round(x + (width - SIZE.width) / 2),
    y: Math.round(y + (height - SIZE.height) / 2),
  };
}
