import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Services, startServices } from '../../standins/services';
import { AuthService } from './auth-service';
import type { SessionStore } from './session-store';

let services: Services;
beforeEach(async () => {
  services = await startServices();
});
afterEach(() => services.close());

const store: SessionStore = {
  persistSession: () => {},
  getStoredSession: () => null,
  clearStoredSession: () => {},
};

/** A service whose browser is `visit`; `opened` tells the address it was sent to. */
function createAuth(useLocalhostRedirect: boolean, visit?: (url: string) => void) {
  let tell: (url: string) => void;
  const opened = new Promise<string>((resolve) => {
    tell = resolve;
  });
  const openExternal = async (url: string) => {
    // Only the first call settles the promise, so opened keeps the address of the first attempt
    // even when the same service starts another.
    tell(url);
    visit?.(url);
  };
  // Port 0 lets the system pick a free port, so two services can listen at once. The fallback to
  // CALLBACK_PORT applies to undefined, not to 0.
  const google = { useLocalhostRedirect, port: 0, openExternal };
  const auth = new AuthService(services.supabaseUrl, services.anonKey, { store, google });
  return { auth, opened };
}

/** Consents on the provider's page; answers where the browser is sent then. */
async function consent(url: string, choice = 'continue'): Promise<URL> {
  const query = new URL(url).searchParams;
  expect(query.get('access_type')).toBe('offline');
  expect(query.get('prompt')).toBe('consent');
  const form = new URLSearchParams({ email: 'ada@example.com', name: 'Ada', choice });
  // The challenge must be passed on unchanged, as it ties the code to the verifier held by the
  // client that began the attempt.
  for (const name of ['redirect_to', 'code_challenge', 'code_challenge_method']) {
    form.set(name, query.get(name)!);
  }
  const consentUrl = new URL('consent', url);
  // The redirect is read, not followed: the test visits the local page itself, and fetch could not
  // open a tindral: link.
  const answer = await fetch(consentUrl, { method: 'POST', body: form, redirect: 'manual' });
  return new URL(answer.headers.get('location')!);
}

/** What the callback page posts, from whichever page. */
const post = (page: URL, result: object, origin = page.origin) =>
  fetch(new URL('/auth/tokens', page), {
    method: 'POST',
    headers: { origin, 'content-type': 'application/json' },
    body: JSON.stringify(result),
  });

test('the browser brings the code back to a local page', async () => {
  const { auth, opened } = createAuth(true);
  const user = auth.signInWithGoogle();
  const page = await consent(await opened);
  const html = await (await fetch(page)).text();
  expect(html).toContain('Completing sign in...');

  const elsewhere = page.href.replace('127.0.0.1', '127.0.0.2');
  const signal = AbortSignal.timeout(2_000);
  await expect(fetch(elsewhere, { signal })).rejects.toThrow();

  const code = page.searchParams.get('code');
  // None of these three requests may end the wait: a foreign origin gets 403, a GET gets 404, and
  // a post with neither code nor error gets 200 and is otherwise ignored. The real code must still
  // work after them.
  expect((await post(page, { code }, 'https://evil.example')).status).toBe(403);
  expect((await fetch(new URL('/auth/tokens', page))).status).toBe(404);
  expect((await post(page, {})).status).toBe(200);
  expect(await (await post(page, { code })).json()).toEqual({ ok: true });
  expect(await user).toMatchObject({ email: 'ada@example.com', firstName: 'Ada' });
  expect(await auth.isAuthenticated()).toBe(true);
});

test("a code of somebody else's sign-in is worth nothing", async () => {
  const victim = createAuth(true);
  const attacker = createAuth(true);
  const user = victim.auth.signInWithGoogle();
  const stranger = attacker.auth.signInWithGoogle();
  const code = (await consent(await attacker.opened)).searchParams.get('code');
  const page = new URL(new URL(await victim.opened).searchParams.get('redirect_to')!);
  // The page accepts the post, but the victim's client cannot redeem a code issued for the other
  // client's challenge, so finish(false) answers 502.
  expect((await post(page, { code })).status).toBe(502);
  expect(await user).toBeNull();
  expect(victim.auth.getAccessToken()).toBeNull();
  attacker.auth.stopOAuthCallback();
  expect(await stranger).toBeNull();
});

test('an attempt ends with nothing when cancelled, refused or followed by another', async () => {
  const { auth, opened } = createAuth(true);
  const first = auth.signInWithGoogle();
  await opened;
  const second = auth.signInWithGoogle();
  expect(await first).toBeNull();
  auth.stopOAuthCallback();
  expect(await second).toBeNull();

  const refused = createAuth(true);
  const attempt = refused.auth.signInWithGoogle();
  const page = await consent(await refused.opened, 'cancel');
  await post(page, { error: page.searchParams.get('error') });
  expect(await attempt).toBeNull();
});

test('cancelled while its code is being redeemed, an attempt signs nobody in', async () => {
  const { auth, opened } = createAuth(true);
  const user = auth.signInWithGoogle();
  const page = await consent(await opened);
  services.faults.add({ kind: 'slow', path: '/auth/v1/token', delayMs: 100 });
  const exchange = vi.spyOn(globalThis, 'fetch');
  const posted = post(page, { code: page.searchParams.get('code') });
  // Waits until the exchange is really under way, which the 100 ms delay keeps open long enough to
  // cancel. The page's own post goes to /auth/tokens and does not match "/token?".
  await vi.waitUntil(() => exchange.mock.calls.some(([url]) => String(url).includes('/token?')));
  exchange.mockRestore();
  auth.stopOAuthCallback();
  expect((await posted).status).toBe(502);
  expect(await user).toBeNull();
  expect(auth.getAccessToken()).toBeNull();
});

test('the browser stays closed when the port is taken', async () => {
  const port = Number(new URL(services.supabaseUrl).port);
  const openExternal = vi.fn();
  const google = { useLocalhostRedirect: true, port, openExternal };
  const auth = new AuthService(services.supabaseUrl, services.anonKey, { store, google });
  await expect(auth.signInWithGoogle()).rejects.toThrow(`Another program is using port ${port}`);
  expect(openExternal).not.toHaveBeenCalled();
});

test('on macOS the code comes as a link', async () => {
  const { auth, opened } = createAuth(false);
  expect(auth.handleMacOAuthCallback({ code: 'stale' })).toBe(false);
  const user = auth.signInWithGoogle();
  const link = await consent(await opened);
  expect(link.href).toMatch(/^tindral:\/\/auth\/callback\?code=/);
  expect(auth.handleMacOAuthCallback({ code: link.searchParams.get('code')! })).toBe(true);
  expect(await user).toMatchObject({ email: 'ada@example.com' });

  const refused = auth.signInWithGoogle();
  // The link is awaited only once Google's address has been fetched; a result delivered sooner
  // would be ignored and the attempt would go on waiting.
  await vi.waitUntil(() => auth.hasPendingOAuth());
  auth.handleMacOAuthCallback({ error: 'Access denied' });
  await expect(refused).rejects.toThrow('Access denied');
});
