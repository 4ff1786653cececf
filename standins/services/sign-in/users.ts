/*
 * Keeps the accounts in the store's `users` document, an object of users by id, and does the
 * password and code work on them. The methods that change a user change the very object they are
 * given and then tell the store, so it has to be one that `get`, `find` or `add` returned; changes
 * to a copy would not be kept. Addresses are trimmed and lowercased both on creation and on
 * lookup, which lets a plain comparison find them.
 */
import { randomInt, randomUUID, scrypt, scryptSync, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';
import { DEMO_USER } from '../demo';
import type { Store } from '../store';

export interface User {
  id: string;
  email: string;
  /** "salt:hash"; none for somebody who only ever came through Google. */
  password?: string;
  metadata: Record<string, unknown>;
  provider: 'email' | 'google';
  createdAt: string;
  confirmedAt?: string;
  code?: { digits: string; expiresAt: number };
}

const CODE_LIFETIME_MS = 60 * 60 * 1000;
const derive = promisify<string, string, number, Buffer>(scrypt);

export class Users {
  private readonly all: Record<string, User>;

  constructor(private readonly store: Store) {
    // The demo user is made only when the store has no `users` document yet; afterwards the stored
    // one is used, with its changes.
    this.all = store.document('users', () => ({ [DEMO_USER.id]: demoUser() }));
  }

  get(id: string): User | undefined {
    return this.all[id];
  }

  find(email: string): User | undefined {
    const wanted = email.trim().toLowerCase();
    return Object.values(this.all).find((user) => user.email === wanted);
  }

  async add(email: string, about: Pick<User, 'provider' | 'metadata'>): Promise<User> {
    const user = newUser(email, about);
    this.all[user.id] = user;
    this.changed();
    return user;
  }

  async setPassword(user: User, password: string) {
    const salt = randomUUID();
    user.password = `${salt}:${(await derive(password, salt, 32)).toString('hex')}`;
    this.changed();
  }

  async hasPassword(user: User, password: string): Promise<boolean> {
    const [salt, hash] = user.password?.split(':') ?? [];
    if (!salt || !hash) return false;
    // `timingSafeEqual` throws on buffers of unequal length, so the 32 bytes here must stay the
    // same as in `setPassword` and `demoUser`.
    return timingSafeEqual(await derive(password, salt, 32), Buffer.from(hash, 'hex'));
  }

  /** Six digits that confirm the address; a new code replaces the one before. */
  newCode(user: User): string {
    // Runs from 0 to 999999, so 4271 is padded to "004271".
    const digits = String(randomInt(1_000_000)).padStart(6, '0');
    user.code = { digits, expiresAt: Date.now() + CODE_LIFETIME_MS };
    this.changed();
    return digits;
  }

  /**
   * Compares no digits and no expiry: that is for the caller to settle first. Confirming again
   * keeps the earlier time.
   */
  confirm(user: User) {
    user.confirmedAt ??= new Date().toISOString();
    delete user.code;
    this.changed();
  }

  private changed() {
    this.store.changed('users');
  }
}

export function newUser(email: string, about: Pick<User, 'provider' | 'metadata'>): User {
  return {
    id: randomUUID(),
    email: email.trim().toLowerCase(),
    createdAt: new Date().toISOString(),
    ...about,
  };
}

/**
 * Hashes with the synchronous scrypt because the store needs the initial value at once, not as a
 * promise.
 */
function demoUser(): User {
  const now = new Date().toISOString();
  const salt = randomUUID();
  return {
    id: DEMO_USER.id,
    email: DEMO_USER.email,
    password: `${salt}:${scryptSync(DEMO_USER.password, salt, 32).toString('hex')}`,
    metadata: { firstName: DEMO_USER.firstName, lastName: DEMO_USER.lastName },
    provider: 'email',
    createdAt: now,
    confirmedAt: now,
  };
}
