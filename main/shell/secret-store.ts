import { createCipheriv, createDecipheriv, randomBytes, scryptSync } from 'node:crypto';
import { existsSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { app, safeStorage } from 'electron';
import { writeFileWhole } from './write-file';

/** What the operating system offers for keeping texts secret; Electron's `safeStorage` fits. */
export interface SystemEncryption {
  isEncryptionAvailable(): boolean;
  encryptString(text: string): Buffer;
  decryptString(data: Buffer): string;
}

export function hasEncryption(system: SystemEncryption = safeStorage): boolean {
  return system.isEncryptionAvailable() || Boolean(process.env.TINDRAL_ENCRYPTION_KEY);
}

/** Opens the store of that name in the application's data folder. Ask `hasEncryption` first. */
export function openSecretStore(name: string): SecretStore {
  return new SecretStore(join(app.getPath('userData'), `${name}.json`));
}

/**
 * A small key-value file for secrets. With the system's encryption each secret is encrypted by
 * itself (`encrypt`, `decrypt`) in a readable file; without it the whole file is encrypted with
 * TINDRAL_ENCRYPTION_KEY.
 */
export class SecretStore {
  private values: Record<string, unknown> | null = null;
  private sealed = false;

  constructor(
    private readonly path: string,
    private readonly system: SystemEncryption = safeStorage,
  ) {}

  get systemEncryption(): boolean {
    return this.system.isEncryptionAvailable();
  }

  encrypt(text: string): string {
    return this.system.encryptString(text).toString('base64');
  }

  decrypt(text: string): string {
    return this.system.decryptString(Buffer.from(text, 'base64'));
  }

  /** Fails when the file can't be read or decrypted. */
  get(key: string): unknown {
    return this.load()[key];
  }

  /** Writes the given values; `undefined` removes one. A file that can't be read is replaced. */
  set(changes: Record<string, unknown>): void {
    let values: Record<string, unknown> = {};
    try {
      values = this.load();
    } catch (error) {
      // Its name only: what a parser says quotes the text.
      console.warn('[SecretStore] Replacing an unreadable store:', (error as Error).name);
    }
    this.save({ ...values, ...changes });
  }

  /** Removes the file itself, for which a full disk has room. */
  clear(): void {
    this.values = {};
    rmSync(this.path, { force: true });
  }

  private load(): Record<string, unknown> {
    if (this.values) return this.values;
    if (!existsSync(this.path)) return {};
    const content = JSON.parse(readFileSync(this.path, 'utf8'));
    this.sealed = typeof content.sealed === 'string';
    this.values = this.sealed ? JSON.parse(unseal(content.sealed, environmentKey())) : content;
    return this.values ?? {};
  }

  private save(values: Record<string, unknown>): void {
    // Kept even when the disk is full: what was renewed must not be lost while the program runs.
    this.values = values;
    // A file sealed earlier may hold plain secrets, so it stays sealed as long as the key is there.
    this.sealed = !this.systemEncryption || (this.sealed && Boolean(environmentKey()));
    const text = JSON.stringify(values);
    const content = this.sealed ? JSON.stringify({ sealed: seal(text, environmentKey()) }) : text;
    writeFileWhole(this.path, content, { mode: 0o600 });
  }
}

function environmentKey(): string {
  return process.env.TINDRAL_ENCRYPTION_KEY ?? '';
}

// AES-256-GCM; the text is salt (16 bytes), nonce (12), tag (16) and the data, in Base64.
function seal(text: string, password: string): string {
  if (!password) throw new Error('No encryption available.');
  const salt = randomBytes(16);
  const nonce = randomBytes(12);
  const cipher = createCipheriv('aes-256-gcm', scryptSync(password, salt, 32), nonce);
  const data = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
  return Buffer.concat([salt, nonce, cipher.getAuthTag(), data]).toString('base64');
}

function unseal(text: string, password: string): string {
  const bytes = Buffer.from(text, 'base64');
  const key = scryptSync(password, bytes.subarray(0, 16), 32);
  const decipher = createDecipheriv('aes-256-gcm', key, bytes.subarray(16, 28));
  decipher.setAuthTag(bytes.subarray(28, 44));
  return decipher.update(bytes.subarray(44), undefined, 'utf8') + decipher.final('utf8');
}
