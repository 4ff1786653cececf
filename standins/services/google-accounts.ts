import { randomUUID } from 'node:crypto';
import { DEMO_USER } from './demo';
import type { Store } from './store';

export type GoogleService = 'gmail' | 'calendar';

/** A Google account that a user has connected for one of the services. */
export interface GoogleAccount {
  id: string;
  email: string;
  /** "expired" once Google has taken the grant back. */
  token_status: 'active' | 'expired';
  needs_refresh: boolean;
  is_primary: boolean;
  is_connected: boolean;
  /** Calendars: whether events may be added, which takes a consent of its own. */
  can_write: boolean;
}

type Accounts = Record<GoogleService, GoogleAccount[]>;

const DOCUMENT = 'google-accounts';

/** In the order in which they were connected. */
export function googleAccounts(
  store: Store,
  userId: string,
  service: GoogleService,
): GoogleAccount[] {
  const all = store.document<Record<string, Accounts>>(DOCUMENT, () => ({
    [DEMO_USER.id]: {
      gmail: [newAccount(DEMO_USER.email, true)],
      calendar: [{ ...newAccount(DEMO_USER.email, true), can_write: true }],
    },
  }));
  all[userId] ??= { gmail: [], calendar: [] };
  return all[userId][service];
}

/** Connecting an address again renews its grant. One that begins with "lapsed" lapses at first. */
export function connectGoogle(
  store: Store,
  userId: string,
  service: GoogleService,
  email: string,
  canWrite = false,
): void {
  const accounts = googleAccounts(store, userId, service);
  const known = accounts.find((account) => account.email.toLowerCase() === email.toLowerCase());
  if (known) {
    const can_write = known.can_write || canWrite;
    Object.assign(known, { token_status: 'active', needs_refresh: false, can_write });
  } else {
    const account = { ...newAccount(email, accounts.length === 0), can_write: canWrite };
    if (email.startsWith('lapsed')) account.token_status = 'expired';
    accounts.push(account);
  }
  store.changed(DOCUMENT);
}

/** False when there is no such account. The first usable one takes a lost primary's place. */
export function disconnectGoogle(
  store: Store,
  userId: string,
  service: GoogleService,
  id: string,
): boolean {
  const accounts = googleAccounts(store, userId, service);
  const index = accounts.findIndex((account) => account.id === id);
  if (index < 0) return false;
  const [lost] = accounts.splice(index, 1);
  const heir = accounts.find(isUsable);
  if (lost?.is_primary && heir) heir.is_primary = true;
  store.changed(DOCUMENT);
  return true;
}

export function makeGooglePrimary(
  store: Store,
  userId: string,
  service: GoogleService,
  id: string,
): boolean {
  const accounts = googleAccounts(store, userId, service);
  if (!accounts.some((account) => account.id === id)) return false;
  for (const account of accounts) account.is_primary = account.id === id;
  store.changed(DOCUMENT);
  return true;
}

export const isUsable = ({ token_status, needs_refresh }: GoogleAccount): boolean =>
  token_status === 'active' && !needs_refresh;

function newAccount(email: string, isPrimary: boolean): GoogleAccount {
  return {
    id: randomUUID(),
    email,
    token_status: 'active',
    needs_refresh: false,
    is_primary: isPrimary,
    is_connected: true,
    can_write: false,
  };
}
