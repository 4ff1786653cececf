import { type IDBPDatabase, openDB } from 'idb';

/** Where texts go for which local storage has no room: slower, and as large as the disk allows. */
export interface Archive {
  get(key: string): Promise<string | undefined>;
  put(key: string, text: string): Promise<void>;
  remove(key: string): Promise<void>;
  clear(): Promise<void>;
}

const STORE = 'transcripts';

/** The page's own database, opened when it is first needed. */
export function databaseArchive(): Archive {
  let opened: Promise<IDBPDatabase> | undefined;
  const open = () => {
    opened ??= openDB('tindral', 1, { upgrade: (database) => database.createObjectStore(STORE) });
    // A failure is for now, not for ever.
    opened.catch(() => {
      opened = undefined;
    });
    return opened;
  };
  return {
    get: async (key) => (await open()).get(STORE, key),
    put: async (key, text) => void (await (await open()).put(STORE, text, key)),
    remove: async (key) => (await open()).delete(STORE, key),
    clear: async () => (await open()).clear(STORE),
  };
}
