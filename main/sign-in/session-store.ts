/*
 * Stores one sign-in so that it survives a restart, and refuses to do so without encryption. The
 * secret store is opened at first use and then shared by saving, reading and clearing. Saving and
 * clearing throw when it can't be opened, while reading logs the error and answers with null.
 */
import { messageOf } from '../../bridge/shared/message-of';
import { hasEncryption, openSecretStore, type SecretStore } from '../shell/secret-store';

/** What outlives the process of a sign-in. */
export interface StoredSession {
  access_token: string;
  refresh_token: string;
  /** Unix time in seconds. */
  expires_at: number;
}

export interface SessionStore {
  persistSession(session: StoredSession): void;
  getStoredSession(): StoredSession | null;
  clearStoredSession(): void;
}

const HINT =
  "Set TINDRAL_ENCRYPTION_KEY or make the operating system's secret encryption available.";

/** Keeps the sign-in in the encrypted store "auth" under "session", its only key. */
export function createSessionStore(
  open: () => SecretStore = () => openSecretStore('auth'),
  isEncrypted: () => boolean = hasEncryption,
): SessionStore {
  // Opened late, so that creating a session store doesn't fail where encryption is missing.
  let store: SecretStore | null = null;

  function getStore(): SecretStore {
    if (!store && !isEncrypted()) {
      throw new Error(`Cannot initialize session storage: no encryption available. ${HINT}`);
    }
    store ??= open();
    return store;
  }

  return {
    persistSession({ access_token, refresh_token, expires_at }) {
      // Asked at each save, whereas getStore asks only until the store is open.
      if (!isEncrypted()) {
        throw new Error(`Cannot persist session: no encryption available. ${HINT}`);
      }
      // Picks the three fields, so that nothing else on the given object is stored.
      const session: StoredSession = { access_token, refresh_token, expires_at };
      const store = getStore();
      store.set({
        session: store.systemEncryption ? store.encrypt(JSON.stringify(session)) : session,
      });
    },

    getStoredSession() {
      try {
        const store = getStore();
        const value = store.get('session');
        // Mirrors persistSession: a string is decrypted and parsed, and anything else is taken as
        // it is.
        const session =
          typeof value === 'string' && store.systemEncryption
            ? JSON.parse(store.decrypt(value))
            : value;
        return isStoredSession(session) ? session : null;
      } catch (error) {
        // What a parser says of a damaged text quotes it.
        const isParsing = error instanceof SyntaxError;
        console.error('Failed to get stored session:', isParsing ? error.name : messageOf(error));
        return null;
      }
    },

    clearStoredSession() {
      getStore().clear();
    },
  };
}

function isStoredSession(value: unknown): value is StoredSession {
  const session = value as Partial<StoredSession> | null | undefined;
  // expires_at isn't checked: SessionKeeper treats a session without it as expired and renews it.
  return Boolean(session?.access_token && session.refresh_token);
}
