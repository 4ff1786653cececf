/*
 * Drives the local services over HTTP to check account connections, LinkedIn logins and the
 * practice key. The tests share one array of log lines, which is emptied before each of them. The
 * consent helper plays the browser: it asks for an address, posts the form and returns where the
 * redirect points.
 */
import { beforeEach, expect, test } from 'vitest';
import { PRACTICE_KEY } from './own-key';
import { freshServices } from './services-fixture';

const lines: string[] = [];
// Emptied in place, because the log callback keeps pushing to this same array.
beforeEach(() => void lines.splice(0));
const { call, now: services } = freshServices({ log: (line) => lines.push(line) });

/** Answers the consent page, and returns the address on which the consent ends. */
async function consent(authPath: string, answer: Record<string, string>) {
  const { auth_url: address } = await call('GET', authPath);
  const state = new URL(address).searchParams.get('state')!;
  // A function, so that the same answer can be posted twice. Without the manual redirect, fetch
  // would follow the 303 and its location could not be read.
  const send = () =>
    fetch(new URL('/oauth/google/consent', address), {
      method: 'POST',
      body: new URLSearchParams({ state, ...answer }),
      redirect: 'manual',
    });
  const { headers } = await send();
  // The first answer used up the state, so an identical second one must be refused.
  expect((await send()).status).toBe(400);
  return headers.get('location');
}

test('a consent connects an account once; losing the primary one promotes the next that works', async () => {
  const connect = (email: string) => consent('/google/calendar/auth-url', { email });
  const list = async () => (await call('GET', '/google/calendar/connections')).connections;
  expect(await connect('lapsed@example.com')).toBe(
    '/oauth/calendar/callback?calendar=connected&email=lapsed%40example.com',
  );
  await connect('ada@example.com');
  const [demo, lapsed, ada] = await list();
  expect([demo.is_primary, lapsed.token_status, ada.token_status]).toEqual([
    true,
    'expired',
    'active',
  ]);
  await call('DELETE', `/google/calendar/disconnect/${demo.id}`);
  // The lapsed account comes first in the list but is expired, so the primary place passes over it
  // to Ada's.
  expect(await list()).toMatchObject([{ is_primary: false }, { id: ada.id, is_primary: true }]);
  await connect('lapsed@example.com');
  // Connecting again renews the existing entry: the id and the place in the list stay the same.
  expect(await list()).toMatchObject([{ id: lapsed.id, token_status: 'active' }, { id: ada.id }]);

  const cancelled = await consent('/gmail/auth-url', { choice: 'cancel' });
  expect(cancelled).toBe('/oauth/gmail/callback?error=access_denied');
  expect((await call('GET', '/gmail/connections')).connections).toHaveLength(1);
});

test('LinkedIn links at once, after a code or not at all, and nobody keeps the password', async () => {
  const login = (email: string, password = 'secret-word') =>
    call('POST', '/linkedin/auth/login', { email, password, country: 'US' });
  const verify = (code: string) =>
    call('POST', '/linkedin/auth/verify-code', { email: 'code@example.com', code, country: 'US' });

  expect(await login('ada@example.com')).toHaveProperty('login_token');
  expect(await login('ada@example.com', 'wrong')).toEqual({ message: expect.any(String) });
  expect(await login('code@example.com')).toMatchObject({ status: 'verification_required' });
  const code = /code is (\d{6})/.exec(lines.join('\n'))![1]!;
  // A wrong guess must not use up the code, since the right one is still expected to work on the
  // next line.
  expect(await verify('000000')).toEqual({ message: expect.any(String) });
  expect(await verify(code)).toHaveProperty('login_token');
  expect(await verify(code)).toEqual({ message: expect.any(String) });

  const { connections } = await call('GET', '/linkedin/credentials/list');
  // Arrays must also match in length here, so the refused logins may not have left an entry.
  expect(connections.slice(1)).toMatchObject([
    { display_name: 'Ada', is_primary: false },
    { linkedin_email: 'code@example.com' },
  ]);
  expect(JSON.stringify([connections, lines])).not.toContain('secret-word');
});

test('the practice key opens the model API without a network', async () => {
  // A caller's own headers replace the default ones as a whole, so the POST below sends its key
  // only as a bearer token.
  const ask = (path: string, init?: RequestInit) =>
    fetch(`${new URL(services().apiUrl).origin}${path}`, {
      headers: { 'x-api-key': PRACTICE_KEY, 'content-type': 'application/json' },
      ...init,
    });
  expect((await ask('/v1/models')).status).toBe(200);
  const body = { model: 'small', max_tokens: 400, messages: [{ role: 'user', content: 'hello' }] };
  // As the official client sends the key.
  const headers = { authorization: `Bearer ${PRACTICE_KEY}`, 'content-type': 'application/json' };
  const answer = await ask('/v1/messages', { method: 'POST', headers, body: JSON.stringify(body) });
  expect(await answer.json()).toMatchObject({ type: 'message', content: [{ type: 'text' }] });
  expect((await ask('/v1/files')).status).toBe(404);
});
