import type { Surroundings } from '../surroundings';

/** Where conversations are kept. */
export type Stores = Pick<Surroundings, 'storage' | 'archive'>;

/**
 * The same stores, in which nothing can be written over what has not been read. The user can go on, and is
 * told that nothing new is kept; the next start tries again to read the rest.
 */
export function unchangeable({ storage, archive }: Stores): Stores {
  const refuse = () => {
    throw new Error('What is stored has not been read');
  };
  return {
    storage: {
      getItem: (key) => storage.getItem(key),
      key: (index) => storage.key(index),
      get length() {
        return storage.length;
      },
      setItem: refuse,
      removeItem: () => {},
    },
    archive: { ...archive, put: async () => refuse(), clear: async () => refuse() },
  };
}
