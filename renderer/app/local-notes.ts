type Notes = Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>;

/** What this machine remembers under a name; null also where the storage can't be read. */
export function recall(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

/** Notes something, or forgets it. A full or locked storage is no reason to stop. */
export function remember(key: string, value: string | undefined, notes?: Notes): void {
  try {
    const storage = notes ?? localStorage;
    if (value === undefined) storage.removeItem(key);
    else storage.setItem(key, value);
  } catch (error) {
    console.warn(`[App] Could not note ${key}:`, error);
  }
}
