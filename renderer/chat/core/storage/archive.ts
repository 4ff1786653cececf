import { type IDBPDatabase, type IDBPObjectStore, openDB } from 'idb';

/** Texts that are on disk as soon as they are saved, and as many as that holds. */
export interface Archive {
  get(key: string): Promise<string | undefined>;
  /** Every save has a number, higher than those before it. */
  put(key: string, text: string, save: number): Promise<void>;
  clear(): Promise<void>;
  /** What was saved after a save, oldest first, each with the number of its own. */
  savedAfter(save: number): Promise<ReadonlyMap<string, number>>;
}

const STORE = 'transcripts';
const BY_SAVE = 'save';

/** Earlier versions stored the text alone. */
type Stored = string | { text: string; save: number };
type WritableStore = IDBPObjectStore<unknown, [typeof STORE], typeof STORE, 'readwrite'>;

/** The page's own database, opened when it is first needed. */
export function databaseArchive(): Archive {
  let opened: Promise<IDBPDatabase> | undefined;
  const open = () => {
    opened ??= openDB('tindral', 2, {
      upgrade(database, oldVersion, _, transaction) {
        const store =
          oldVersion < 1 ? database.createObjectStore(STORE) : transaction.objectStore(STORE);
        store.createIndex(BY_SAVE, BY_SAVE);
      },
      terminated: () => {
        opened = undefined;
      },
    });
    // A failure is for now, not for ever.
    opened.catch(() => {
      opened = undefined;
    });
    return opened;
  };
  /** Done once the disk has it: a power cut takes nothing away. */
  const change = async (work: (store: WritableStore) => Promise<unknown>) => {
    const transaction = (await open()).transaction(STORE, 'readwrite', { durability: 'strict' });
    await Promise.all([work(transaction.store), transaction.done]);
  };
  return {
    async get(key) {
      const stored: Stored | undefined = await (await open()).get(STORE, key);
      return typeof stored === 'object' ? stored.text : stored;
    },
    put: (key, text, save) => change((store) => store.put({ text, save }, key)),
    clear: () => change((store) => store.clear()),
    async savedAfter(save) {
      const found = new Map<string, number>();
      const index = (await open()).transaction(STORE).store.index(BY_SAVE);
      let cursor = await index.openKeyCursor(IDBKeyRange.lowerBound(save, true));
      while (cursor) {
        found.set(String(cursor.primaryKey), Number(cursor.key));
        cursor = await cursor.continue();
      }
      return found;
    },
  };
}
