import type { ByokConfig } from '../../../bridge/own-key';
import { hasEncryption, openSecretStore, type SecretStore } from '../../shell/secret-store';

let store: SecretStore | null = null;

export function getByokStore(): SecretStore {
  if (!store && !hasEncryption()) {
    throw new Error(
      'Cannot initialize BYOK storage: no encryption available. Set TINDRAL_ENCRYPTION_KEY or ' +
        "make the operating system's secret encryption available.",
    );
  }
  store ??= openSecretStore('byok');
  return store;
}

/** Whether the user's own model key is stored and switched on; never the key itself. */
export function getByokConfig(): ByokConfig {
  try {
    const store = getByokStore();
    return {
      enabled: store.get('enabled') === true,
      hasKey: Boolean(store.get('encryptedKey') || store.get('rawKey')),
      usingSafeStorage: store.systemEncryption,
    };
  } catch {
    return { enabled: false, hasKey: false, usingSafeStorage: false };
  }
}

export function getByokApiKey(): string | undefined {
  try {
    const store = getByokStore();
    const encrypted = store.get('encryptedKey');
    const key =
      typeof encrypted === 'string' && encrypted && store.systemEncryption
        ? store.decrypt(encrypted)
        : store.get('rawKey');
    return typeof key === 'string' ? key : undefined;
  } catch {
    return undefined;
  }
}

/** Without `apiKey` the stored key stays. Fails when there is no encryption to keep it with. */
export function setByokConfig({ enabled, apiKey }: { enabled: boolean; apiKey?: string }): void {
  const store = getByokStore();
  if (apiKey === undefined) store.set({ enabled });
  else if (store.systemEncryption) {
    store.set({ enabled, encryptedKey: store.encrypt(apiKey), rawKey: undefined });
  } else store.set({ enabled, encryptedKey: undefined, rawKey: apiKey });
}

/** The key belongs to one user: when another one signs in on this machine, it goes. */
export function keepOwnKeyOnlyFor(userId: string): void {
  try {
    const store = getByokStore();
    const owner = store.get('userId');
    if (owner === userId) return;
    if (owner) store.clear();
    store.set({ userId });
  } catch {
    // Without encryption nothing was ever stored.
  }
}

export function clearByokConfig(): void {
  try {
    getByokStore().clear();
  } catch {
    // Without encryption nothing was ever stored.
  }
}
