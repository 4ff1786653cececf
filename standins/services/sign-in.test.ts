import { createClient } from '@supabase/supabase-js';
import { afterEach, beforeEach, expect, test } from 'vitest';
import WebSocket from 'ws';
import { DEMO_USER, type Services, startServices } from './index';

let services: Services;
let lines: string[];

beforeEach(async () => {
  lines = [];
  services = await startServices({ log: (line) => lines.push(line) });
});
afterEach(() => services.close());

const newClient = () =>
  createClient(services.supabaseUrl, services.anonKey, {
    realtime: { transport: WebSocket as never },
    auth: { persistSession: false, autoRefreshToken: false, flowType: 'pkce' },
  });

async function signedIn() {
  const client = newClient();
  const { data, error } = await client.auth.signInWithPassword(DEMO_USER);
  expect(error).toBeNull();
  return { client, session: data.session! };
}

test('signs up with the code that was mailed, and not before', async () => {
  const client = newClient();
  const account = { email: 'New.Person@example.com', password: 'long enough' };
  const signUp = await client.auth.signUp({ ...account, options: { data: { firstName: 'New' } } });
  expect(signUp).toMatchObject({ data: { session: null }, error: null });
  expect((await client.auth.signInWithPassword(account)).error?.message).toBe(
    'Email not confirmed',
  );

  const sentCode = () =>
    /code is (\d{6})$/.exec(lines.findLast((l) => l.includes('code is'))!)![1]!;
  const first = sentCode();
  const wrong = first === '000000' ? '111111' : '000000';
  const verify = (token: string) =>
    client.auth.verifyOtp({ email: account.email, token, type: 'signup' });
  expect((await verify(wrong)).error?.code).toBe('otp_expired');

  expect((await client.auth.resend({ type: 'signup', email: account.email })).error).toBeNull();
  const { data, error } = await verify(sentCode());
  expect(error).toBeNull();
  expect(data.user?.user_metadata).toEqual({ firstName: 'New' });
  expect(signUp.data.user?.identities).toHaveLength(1);
  const again = await newClient().auth.signUp(account);
  expect(again).toMatchObject({ data: { user: { identities: [] }, session: null }, error: null });
  expect((await newClient().auth.signInWithPassword(account)).error).toBeNull();
});

test('sends no more than so many codes an hour', async () => {
  const { auth } = newClient();
  await auth.signUp({ email: 'new@example.com', password: 'long enough' });
  const resend = () => auth.resend({ type: 'signup', email: 'new@example.com' });
  const codes = (await Promise.all(Array.from({ length: 30 }, resend))).map(
    ({ error }) => error?.code,
  );
  expect(codes.filter(Boolean)).toEqual(['over_email_send_rate_limit']);
});

test('a refresh token works once, its successor survives a lost answer, a copied one ends all', async () => {
  const { client, session } = await signedIn();
  const refresh = (token: string) => newClient().auth.refreshSession({ refresh_token: token });

  const second = (await refresh(session.refresh_token)).data.session!;
  expect(second.refresh_token).not.toBe(session.refresh_token);
  expect(second.access_token).not.toBe(session.access_token);
  const again = (await refresh(session.refresh_token)).data.session!;
  expect(again.refresh_token).toBe(second.refresh_token);

  const third = (await refresh(second.refresh_token)).data.session!;
  expect((await refresh(session.refresh_token)).error?.message).toContain('Already Used');
  expect((await refresh(third.refresh_token)).error?.message).toContain('Not Found');
  expect((await client.auth.getUser()).error).not.toBeNull();
});

test('sign-out ends the session', async () => {
  const { client, session } = await signedIn();
  expect((await client.auth.signOut()).error).toBeNull();
  const again = await newClient().auth.setSession(session);
  expect(again.error).not.toBeNull();
  expect((await newClient().auth.refreshSession(session)).error?.message).toContain('Not Found');
});

test('an old or forged token is refused by every family', async () => {
  services.faults.tokenLifetimeSeconds = -1;
  const { session } = await signedIn();
  const [head, claims, signature] = session.access_token.split('.');
  const forged = `${head}.${claims}.${signature!.split('').reverse().join('')}`;
  const headers = { apikey: services.anonKey };
  for (const token of [session.access_token, forged]) {
    for (const url of [
      `${services.supabaseUrl}/auth/v1/user`,
      `${services.supabaseUrl}/rest/v1/user_profiles`,
      `${services.apiUrl}/users/profile`,
    ]) {
      const reply = await fetch(url, { headers: { ...headers, authorization: `Bearer ${token}` } });
      expect([url, reply.status]).toEqual([url, 401]);
    }
  }
});

test('whoever comes without a user finds the tables empty', async () => {
  const { data, error } = await newClient().from('user_profiles').select('*');
  expect([data, error]).toEqual([[], null]);
});

test('Google sign-in hands its code to the application, for the right verifier only', async () => {
  const redirectTo = 'http://127.0.0.1:19847/auth/callback';
  const begin = async (client = newClient()) => {
    const { data } = await client.auth.signInWithOAuth({
      provider: 'google',
      options: { redirectTo, skipBrowserRedirect: true },
    });
    return { client, address: new URL(data.url!) };
  };
  const choose = (address: URL, choice: Record<string, string>) => {
    const form = new URLSearchParams({ ...Object.fromEntries(address.searchParams), ...choice });
    const target = `${services.supabaseUrl}/auth/v1/consent`;
    return fetch(target, { method: 'POST', body: form, redirect: 'manual' });
  };
  const codeOf = (reply: Response) =>
    new URL(reply.headers.get('location')!).searchParams.get('code')!;

  const mine = await begin();
  const page = await fetch(mine.address);
  expect(await page.text()).toContain(DEMO_USER.email);
  const code = codeOf(await choose(mine.address, { email: DEMO_USER.email }));
  const { data, error } = await mine.client.auth.exchangeCodeForSession(code);
  expect(error).toBeNull();
  expect(data.user?.id).toBe(DEMO_USER.id);

  const stolen = codeOf(await choose((await begin()).address, { email: 'other@example.com' }));
  const thief = await begin();
  expect((await thief.client.auth.exchangeCodeForSession(stolen)).error?.code).toBe(
    'bad_code_verifier',
  );

  const cancelled = await choose(mine.address, { choice: 'cancel' });
  expect(cancelled.headers.get('location')).toContain('?error=access_denied');

  mine.address.searchParams.set('redirect_to', 'https://elsewhere.example/');
  expect((await fetch(mine.address)).status).toBe(400);
  expect((await choose(mine.address, { email: DEMO_USER.email })).status).toBe(400);
});

test('the tables give and take only the own row', async () => {
  const { client, session } = await signedIn();
  const profile = () =>
    client.from('user_profiles').select('*').eq('user_id', session.user.id).single();
  const before = (await profile()).data;
  const patch = { user_id: session.user.id, display_name: 'Changed' };
  expect(
    (await client.from('user_profiles').upsert(patch, { onConflict: 'user_id' })).error,
  ).toBeNull();
  expect((await profile()).data).toEqual({ ...before, ...patch });

  const foreign = { ...patch, user_id: 'somebody-else' };
  expect((await client.from('user_profiles').upsert(foreign)).error?.code).toBe('42501');
  const none = await client
    .from('user_profiles')
    .select('*')
    .eq('user_id', 'somebody-else')
    .single();
  expect(none.error?.code).toBe('PGRST116');

  const access = client.from('feature_access').select('enabled').eq('user_id', session.user.id);
  expect((await access.eq('feature', 'desktop_app').single()).data).toEqual({ enabled: true });
});
