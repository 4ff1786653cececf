/*
 * Drives `AuthService` against a local sign-in service that each test starts anew and can tell to
 * fail in a chosen way. A new folder per test holds both the service's data and the stored
 * session. `launch` makes another `AuthService` over that same folder, which is how the tests play
 * a restart or a second running copy. Faults are added just before the call they are meant to
 * spoil; `isStored` and `refreshes` then tell what is on disk and what the service was asked.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { format } from 'node:util';
import type { User } from '@supabase/supabase-js';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { newFolder } from '../../bridge/shared/folder-fixture';
import { DEMO_USER, type Services, startServices } from '../../standins/services';
import { SecretStore } from '../shell/secret-store';
import { AuthService, type AuthServiceOptions } from './auth-service';
import { createSessionStore } from './session-store';
import { readProfile } from './user-profile';

let folder: string;
let services: Services;
let requests: string[];
let auth: AuthService;
const { email, password } = DEMO_USER;

beforeEach(async () => {
  folder = newFolder('sign-in');
  requests = [];
  // The service must be up before `launch`, which reads its address and key.
  services = await serve();
  auth = launch();
});
afterEach(async () => {
  // Mocks go first, so that the sign-out works with the real store even after a test that made
  // storing fail. The service closes last because signing out may still call it.
  vi.restoreAllMocks();
  await auth.logout();
  await services.close();
});

/**
 * Port 0 lets the system choose a free port. A test that brings the service back passes the
 * earlier port instead, and the shared data folder lets it find the same accounts.
 */
const serve = (port = 0) =>
  startServices({ port, dataDir: join(folder, 'services'), log: (line) => requests.push(line) });

/** The service as a new start of the application makes it. */
function launch(options: AuthServiceOptions = {}): AuthService {
  const store = createSessionStore(openStore, () => true);
  return new AuthService(services.supabaseUrl, services.anonKey, { store, ...options });
}

/**
 * Every call opens a new store on the same file, so `isStored` does not depend on what `auth`
 * holds in memory.
 */
const openStore = () =>
  new SecretStore(join(folder, 'data', 'auth.json'), {
    isEncryptionAvailable: () => true,
    // XOR with the same byte undoes itself: 0x41 becomes 0x14 here and 0x41 again in
    // `decryptString`. The stored text still differs from the plain one, which the search for
    // tokens on disk relies on.
    encryptString: (text) => Buffer.from(Buffer.from(text).map((byte) => byte ^ 0x55)),
    decryptString: (data) => Buffer.from(data.map((byte) => byte ^ 0x55)).toString(),
  });
const isStored = () => openStore().get('session') !== undefined;
const refreshes = () => requests.filter((line) => line.includes('(refresh_token)')).length;

/** Signs in with a token that is already too old to be used. */
async function signInWithOldToken() {
  // Only the token of this sign-in gets the short life. Later ones last an hour again, so a single
  // refresh is enough.
  services.faults.tokenLifetimeSeconds = 50;
  await auth.login(email, password);
  services.faults.tokenLifetimeSeconds = 3600;
}

test('a sign-in outlives the process, and its tokens show nowhere', async () => {
  const logged: string[] = [];
  for (const method of ['log', 'info', 'warn', 'error', 'debug'] as const) {
    // `format` joins the arguments as the console would, so the search below sees what a log would
    // have shown.
    vi.spyOn(console, method).mockImplementation((...args) => void logged.push(format(...args)));
  }
  expect(await auth.login(email, 'wrong')).toEqual({
    user: null,
    error: 'Invalid login credentials',
  });
  expect(isStored()).toBe(false);

  expect((await auth.login(email, password)).user).toMatchObject({ email });
  const first = auth.getAccessToken()!;
  const second = await auth.ensureFreshToken({ force: true });
  const refreshToken = (await auth.getSession())!.refresh_token;
  expect(second).not.toBe(first);

  // The new service has only the stored session to go by. That it returns `second` shows that the
  // refresh was stored in place of the first token.
  const restarted = launch();
  expect(await restarted.getUser()).toMatchObject({ email });
  expect(restarted.getAccessToken()).toBe(second);
  expect(await restarted.checkDesktopAccess()).toBe(true);
  // The user still has access, but one failed query must count as a no.
  services.faults.add({ kind: 'server-error', path: '/rest/v1/feature_access', count: 1 });
  expect(await restarted.checkDesktopAccess()).toBe(false);

  const files = readdirSync(join(folder, 'data')).map((name) =>
    readFileSync(join(folder, 'data', name), 'utf8'),
  );
  // Exactly one file means that no temporary file was left behind, and that the search below has
  // something to look through.
  expect(files).toHaveLength(1);
  const seen = [...files, ...logged].join('\n');
  for (const secret of [first, second!, refreshToken, password]) expect(seen).not.toContain(secret);
});

// One case has nothing listening, the other gets an answer that is not JSON. Both must read as a
// connection problem instead of showing the raw error.
test.each([
  ['is not there', () => services.close()],
  ['sends a page', () => services.faults.add({ kind: 'not-json', path: '/auth/*' })],
])('a service that %s is a matter of the connection', async (_how, fail) => {
  await fail();
  const error = expect.stringMatching(/^Tindral can’t be reached. Check your internet/);
  expect(await auth.login(email, password)).toEqual({ user: null, error });
  expect(await auth.resendSignupOtp(email)).toEqual({ error });
});

test('a new account waits for its code', async () => {
  const account = 'new@example.com';
  const signUp = await auth.signup(account, 'long enough', 'Ada Lovelace');
  expect(signUp).toEqual({ user: null, needsConfirmation: true });
  expect(await auth.login(account, 'long enough')).toMatchObject({ needsConfirmation: true });
  expect(await auth.resendSignupOtp(account)).toEqual({});
  // The code is read from the service's log. `findLast` takes the newest line, as both the sign-up
  // and the resending may have logged one.
  const code = /code is (\d{6})/.exec(requests.findLast((line) => line.includes('code is'))!)![1]!;
  const { user } = await auth.verifyOtp(account, code);
  // The name given at sign-up is kept whole as `firstName`; only `full_name` and `name` are split.
  expect(user).toEqual({ id: expect.any(String), email: account, firstName: 'Ada Lovelace' });
  expect(await auth.isAuthenticated()).toBe(true);
  const again = await auth.signup(account, 'long enough');
  expect(again).toEqual({ user: null, error: 'User already registered' });
});

// In order: `full_name` wins over `name` and is split after its first word; a single word gives no
// last name; a stored `firstName` wins and is not split; no names leave the fields out.
test.each([
  [
    { full_name: 'Ada King Lovelace', name: 'Ada' },
    { firstName: 'Ada', lastName: 'King Lovelace' },
  ],
  [{ name: 'Ada' }, { firstName: 'Ada' }],
  [{ firstName: 'Maya Lindqvist', full_name: 'M. L.' }, { firstName: 'Maya Lindqvist' }],
  [{}, {}],
])('an account with %j has the names %j', (user_metadata, names) => {
  const user = { id: '1', email, user_metadata } as unknown as User;
  expect(auth.extractUser(user)).toEqual({ id: '1', email, ...names });
});

test('callers share one refresh; a forced one follows it', async () => {
  await signInWithOldToken();
  const old = auth.getAccessToken();
  const waiting = Array.from({ length: 10 }, () => auth.ensureFreshToken());
  // These come while the first refresh is under way. They may not settle for its token, but they
  // share the one that follows.
  const forced = [auth.ensureFreshToken({ force: true }), auth.ensureFreshToken({ force: true })];
  const tokens = new Set(await Promise.all(waiting));
  const forcedTokens = new Set(await Promise.all(forced));
  expect(tokens.size).toBe(1);
  expect(forcedTokens.size).toBe(1);
  // The old token, the shared one and the forced one make three, and the twelve callers cost only
  // two requests.
  expect(new Set([old, ...tokens, ...forcedTokens]).size).toBe(3);
  expect(refreshes()).toBe(2);

  // The newest token has an hour left, so an unforced call returns it without a third request.
  expect(await auth.ensureFreshToken()).toBe([...forcedTokens][0]);
  expect(refreshes()).toBe(2);
});

test('only a refusal by the service ends the sign-in', async () => {
  const failed = vi.fn();
  auth.onAuthFailure(failed);
  await auth.login(email, password);
  const token = auth.getAccessToken();

  // A failing server says nothing about the sign-in, so the caller gets null while the token and
  // the stored session stay.
  services.faults.add({ kind: 'server-error', path: '/auth/v1/token', count: 1 });
  expect(await auth.ensureFreshToken({ force: true })).toBeNull();
  expect(auth.getAccessToken()).toBe(token);
  expect(isStored()).toBe(true);
  expect(failed).not.toHaveBeenCalled();
  expect(auth.isUnreachable()).toBe(true);

  // A refusal does end it: token and stored session go, and the listener is told once.
  services.faults.add({ kind: 'refuse-refresh' });
  expect(await auth.ensureFreshToken({ force: true })).toBeNull();
  expect(auth.getAccessToken()).toBeNull();
  expect(isStored()).toBe(false);
  expect(failed).toHaveBeenCalledOnce();
});

test('a sign-in that can not be renewed any more is told, also when nobody forced it', async () => {
  const failed = vi.fn();
  auth.onAuthFailure(failed);
  await signInWithOldToken();
  services.faults.add({ kind: 'refuse-refresh' });
  expect(await auth.ensureFreshToken()).toBeNull();
  // Asking again finds no session, and must not tell the listener a second time.
  expect(await auth.isAuthenticated()).toBe(false);
  expect(failed).toHaveBeenCalledOnce();
});

test('a user whose token could not be renewed is not taken for one without a profile', async () => {
  // The official client renews earlier than the keeper asks for it.
  services.faults.tokenLifetimeSeconds = 80;
  const { user } = await auth.login(email, password);
  services.faults.add({ kind: 'server-error', path: '/auth/v1/token' });
  expect(await readProfile(auth, user!.id)).toMatchObject({ notFound: false });
});

test.each([
  ['a token', () => auth.ensureFreshToken({ force: true })],
  [
    'a stored sign-in',
    () => {
      // Replaces `auth` itself, so that the sign-in made inside the mock below and the final
      // sign-out use the restarted service.
      auth = launch();
      return auth.getSession();
    },
  ],
])(
  'a refusal of %s that arrives after the next sign-in leaves that one alone',
  async (_, renew) => {
    await auth.login(email, password);
    // Taken now, since after the next sign-in `getAccessToken` would return the new token.
    const authorization = `Bearer ${auth.getAccessToken()}`;
    const refused = vi.fn();
    // Holds up the first request only, which is the renewal's own. The calls inside it reach the
    // real `fetch`, because the one-time implementation is already used up.
    vi.spyOn(globalThis, 'fetch').mockImplementationOnce(async (...asked) => {
      const headers = { apikey: services.anonKey, authorization };
      // Ends the old session at the service, so that the held request is refused when it finally
      // goes out.
      await fetch(`${services.supabaseUrl}/auth/v1/logout`, { method: 'POST', headers });
      await auth.login(email, password);
      // Added after the new sign-in, so it hears only what the late refusal sets off.
      auth.onAuthFailure(refused);
      return fetch(...asked);
    });
    expect(await renew()).toBeNull();
    expect(refused).not.toHaveBeenCalled();
    expect([auth.getAccessToken() !== null, isStored()]).toEqual([true, true]);
  },
);

test('signing out ends the sign-in on this computer, at once and with a full disk, and no other', async () => {
  const other = launch();
  await other.login(email, password);
  await auth.login(email, password);
  // Mocked after the sign-in, which has to store its session. Signing out must then manage without
  // writing through `set`.
  vi.spyOn(SecretStore.prototype, 'set').mockImplementation(() => {
    throw new Error('disk full');
  });
  // Not awaited yet: the next line checks that the stored session is gone before the service has
  // answered.
  const signedOut = auth.logout();
  expect(isStored()).toBe(false);
  await signedOut;
  // The real `set` is needed again, as a refresh stores its new session.
  vi.restoreAllMocks();
  expect(await other.ensureFreshToken({ force: true })).not.toBeNull();
});

test('a refresh under way at sign-out signs nobody in again', async () => {
  await signInWithOldToken();
  // The delay keeps the refresh unanswered while the sign-out runs.
  services.faults.add({ kind: 'slow', path: '/auth/v1/token', delayMs: 100 });
  const refresh = auth.ensureFreshToken();
  await auth.logout();
  expect(await refresh).toBeNull();
  // The refresh did reach the service, so the null above is not for want of a request.
  expect(refreshes()).toBe(1);
  expect(auth.getAccessToken()).toBeNull();
  expect(await auth.getSession()).toBeNull();
  expect(isStored()).toBe(false);
});

test('a sign-in that the backend has refused is not taken up again when its client renews it', async () => {
  await auth.login(email, password);
  // Fetched before `refuse`, like a client that some caller still holds. Its later refresh
  // succeeds on its own but must not bring the sign-in back.
  const client = auth.getSupabase();
  auth.refuse();
  await client.auth.refreshSession();
  expect([auth.getAccessToken(), isStored(), auth.wasRefused()]).toEqual([null, false, true]);
});

test('a sign-in that can not be stored does not count', async () => {
  await auth.login(email, password);
  const token = auth.getAccessToken();
  vi.spyOn(SecretStore.prototype, 'set').mockImplementation(() => {
    throw new Error('disk full');
  });
  expect(await auth.login(email, password)).toEqual({ user: null, error: 'disk full' });
  // The failed attempt leaves the earlier sign-in in use.
  expect(auth.getAccessToken()).toBe(token);
  vi.restoreAllMocks();
});

test('a stored sign-in waits for a service that is away', async () => {
  await auth.login(email, password);
  await services.close();
  const restarted = launch({ retryMs: 20 });
  // False here means not confirmed: the stored session is kept for the next try.
  expect(await restarted.isAuthenticated()).toBe(false);
  expect(restarted.isUnreachable()).toBe(true);
  expect(isStored()).toBe(true);

  // Listens before the service returns, or the event could be missed.
  const restored = new Promise((resolve) => restarted.onRestored(resolve));
  // `restarted` keeps the address it was made with, so the service must come back on the same
  // port.
  services = await serve(Number(new URL(services.supabaseUrl).port));
  expect(await restored).toMatchObject({ user: { email } });
  expect(restarted.isUnreachable()).toBe(false);
  expect(await restarted.isAuthenticated()).toBe(true);
});

test('a stored sign-in that the service no longer knows is forgotten', async () => {
  await auth.login(email, password);
  // Here the service does answer, and rejects the user. That counts as refused, not as
  // unreachable, until the next sign-in clears it.
  services.faults.add({ kind: 'unauthorized', path: '/auth/v1/user' });
  const restarted = launch();
  expect(await restarted.isAuthenticated()).toBe(false);
  expect(restarted.isUnreachable()).toBe(false);
  expect(restarted.wasRefused()).toBe(true);
  expect(isStored()).toBe(false);
  await restarted.login(email, password);
  expect(restarted.wasRefused()).toBe(false);
});

test('a network that answers nothing keeps nobody waiting for long', async () => {
  await auth.login(email, password);
  services.faults.add({ kind: 'no-answer', path: '/auth/v1/user' });
  // Only these two timers are faked, so real network traffic goes on while the test moves the
  // clock.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const restarted = launch();
  const authenticated = restarted.isAuthenticated();
  // Eight seconds on the fake clock must be enough for the check to give up. Awaiting it before
  // this would hang.
  await vi.advanceTimersByTimeAsync(8_000);
  expect(await authenticated).toBe(false);
  expect(restarted.isUnreachable()).toBe(true);
  vi.useRealTimers();
  // The fault covers only the user request, so a sign-in by password gets through and clears the
  // unreachable state.
  expect((await restarted.login(email, password)).user).toMatchObject({ email });
  expect(restarted.isUnreachable()).toBe(false);
});
