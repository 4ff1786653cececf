import { randomInt, randomUUID } from 'node:crypto';
import { DEMO_USER } from '../demo';
import { fields, text } from '../http';
import type { Store } from '../store';
import { type BackendCall, type BackendRoute, Refusal } from './route';

interface Credential {
  id: string;
  display_name: string;
  linkedin_email: string;
  token_status: 'valid' | 'expired';
  is_active: boolean;
  is_primary: boolean;
}

/**
 * LinkedIn's sign-in, played: it takes any e-mail and password, and keeps and logs no password. As
 * with the test cards of a payment service, some values lead elsewhere: an e-mail that begins with
 * "code" is asked for a code, one with "lapsed" links an account that has to be connected again, and
 * the password "wrong" is refused.
 */
export const linkedInRoutes: BackendRoute[] = [
  {
    method: 'GET',
    pattern: '/linkedin/credentials/list',
    handler: ({ store, userId }) => ({ connections: linkedInAccounts(store, userId) }),
  },
  {
    method: 'POST',
    pattern: '/linkedin/credentials/validate',
    handler: (call) => ({ valid: find(call).token_status === 'valid' }),
  },
  {
    method: 'POST',
    pattern: '/linkedin/credentials/disconnect',
    handler: (call) => {
      const { store, userId } = call;
      const accounts = linkedInAccounts(store, userId);
      const [lost] = accounts.splice(accounts.indexOf(find(call)), 1);
      if (lost?.is_primary && accounts[0]) accounts[0].is_primary = true;
      store.changed(DOCUMENT);
    },
  },
  {
    method: 'POST',
    pattern: '/linkedin/auth/login',
    handler: (call) => {
      const { email, password } = fields(call.body);
      const address = checkedEmail(email);
      if (!text(password)) throw new Refusal(422, 'password is required');
      // The application takes a refusal with status 401 for its own, and would ask again.
      if (password === 'wrong') return { message: 'Wrong e-mail or password.' };
      if (!address.startsWith('code')) return link(call, address);
      const code = String(randomInt(100_000, 1_000_000));
      codes.set(keyOf(call, address), code);
      call.log(`LinkedIn to ${address}: your verification code is ${code}`);
      return { status: 'verification_required', message: 'Enter the code that you were sent.' };
    },
  },
  {
    method: 'POST',
    pattern: '/linkedin/auth/verify-code',
    handler: (call) => {
      const { email, code } = fields(call.body);
      const address = checkedEmail(email);
      const key = keyOf(call, address);
      if (!codes.has(key) || codes.get(key) !== text(code)) {
        return { message: 'That code is not right. Please check it and try again.' };
      }
      codes.delete(key);
      return link(call, address);
    },
  },
];

const DOCUMENT = 'linkedin-accounts';

/** Nothing goes out without an account that LinkedIn takes. */
export function needLinkedIn({ store, userId }: BackendCall): void {
  const accounts = linkedInAccounts(store, userId);
  if (!accounts.some((one) => one.is_active && one.token_status !== 'expired'))
    throw new Refusal(422, 'Connect LinkedIn in Settings first.');
}

function linkedInAccounts(store: Store, userId: string): Credential[] {
  const all = store.document<Record<string, Credential[]>>(DOCUMENT, () => ({
    [DEMO_USER.id]: [
      newCredential(DEMO_USER.email, `${DEMO_USER.firstName} ${DEMO_USER.lastName}`),
    ],
  }));
  all[userId] ??= [];
  return all[userId];
}

/** The codes that were sent and not used yet. */
const codes = new Map<string, string>();
const keyOf = ({ userId }: BackendCall, email: string) => `${userId} ${email}`;

/** Linking an account again renews it. */
function link({ store, userId }: BackendCall, email: string): { login_token: string } {
  const accounts = linkedInAccounts(store, userId);
  const known = accounts.find(({ linkedin_email }) => linkedin_email === email);
  if (known) Object.assign(known, { token_status: 'valid', is_active: true });
  else {
    const credential = newCredential(email, nameOf(email));
    credential.is_primary = accounts.length === 0;
    if (email.startsWith('lapsed')) credential.token_status = 'expired';
    accounts.push(credential);
  }
  store.changed(DOCUMENT);
  return { login_token: randomUUID() };
}

function newCredential(email: string, name: string): Credential {
  return {
    id: randomUUID(),
    display_name: name,
    linkedin_email: email,
    token_status: 'valid',
    is_active: true,
    is_primary: true,
  };
}

/** "ada.lovelace@example.com" is Ada Lovelace. */
function nameOf(email: string): string {
  const words = email
    .split('@', 1)[0]!
    .split(/[._+-]+/)
    .filter(Boolean);
  return words.map((word) => word.charAt(0).toUpperCase() + word.slice(1)).join(' ');
}

function find({ store, userId, body }: BackendCall): Credential {
  const id = fields(body).credential_id;
  const credential = linkedInAccounts(store, userId).find((account) => account.id === id);
  if (!credential) throw new Refusal(404, 'There is no such connection');
  return credential;
}

function checkedEmail(value: unknown): string {
  const email = text(value).trim().toLowerCase();
  if (!/^\S+@\S+\.\S+$/.test(email)) throw new Refusal(422, 'Please enter an e-mail address');
  return email;
}
