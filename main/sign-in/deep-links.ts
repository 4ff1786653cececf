import { onLink } from '../shell/link-scheme';
import { getAuthService } from './auth-service';

/** From here on links are acted on, first those that came early. */
export const setupDeepLinkHandlers = (): void => onLink(handleDeepLink);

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
