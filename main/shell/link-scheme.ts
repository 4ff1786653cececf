import { resolve } from 'node:path';
import { app } from 'electron';
import { getAuthService } from '../sign-in/auth-service';
import { focusMainWindow } from './window';

const PROTOCOL = 'tindral';

/** Links that come before the application can act on them. */
let early: string[] | null = [];

/**
 * Takes the single-instance lock. Answers true when another instance holds it; that one then hears
 * of this launch, acts on the link among its arguments and comes to the front.
 */
export function setupSingleInstance(): boolean {
  if (!app.requestSingleInstanceLock()) return true;
  app.on('second-instance', (_event, args) => {
    const link = args.find((argument) => argument.startsWith(`${PROTOCOL}://`));
    if (link) receive(link);
    focusMainWindow();
  });
  return false;
}

function receive(link: string): void {
  if (early) early.push(link);
  else handleDeepLink(link);
}

/** Makes this application the system's handler of its links. */
export function registerProtocol(): void {
  const script = process.argv[1];
  if (app.isPackaged) app.setAsDefaultProtocolClient(PROTOCOL);
  else if (script) app.setAsDefaultProtocolClient(PROTOCOL, process.execPath, [resolve(script)]);

  // macOS may deliver the link that launched the application before it is ready.
  app.on('open-url', (event, url) => {
    event.preventDefault();
    receive(url);
  });
}

/** From here on links are acted on, first those that came early. */
export function setupDeepLinkHandlers(): void {
  const links = early ?? [];
  early = null;
  links.forEach(handleDeepLink);
}

/** Hands the result of a sign-in in the browser to the sign-in that waits for it. */
export function handleDeepLink(url: string): void {
  if (!url.includes('auth/callback')) return;
  const auth = getAuthService();
  if (!auth) {
    console.error('[DeepLink] Auth service not available — dropping callback');
    return;
  }
  auth.handleMacOAuthCallback(readCallback(url));
}

export function readCallback(url: string): { code: string } | { error: string } {
  const query = new URLSearchParams(/\?([^#]*)/.exec(url)?.[1] ?? '');
  const error = query.get('error');
  if (error) {
    const description = query.get('error_description');
    console.error('[DeepLink] OAuth error:', error, description);
    return { error: description || error };
  }
  const code = query.get('code');
  if (code) return { code };
  console.error('[DeepLink] Sign-in callback missing tokens');
  return { error: 'Sign-in callback missing tokens' };
}
