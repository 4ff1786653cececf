/*
 * Names all that the conversation core reaches outside itself as one interface, and builds the
 * browser's version of it. The core gets a `Surroundings` handed in, so the same code runs over
 * played objects as well. `browserSurroundings` joins the bridge on `window`, local storage, the
 * archive and the clock with the `page` and `files` objects made here. Two things have to be given
 * back by whoever took them: a page listener, through the function that `on` returns, and a
 * preview, through `forget`.
 */
import type { BridgeApi } from '../../../bridge';
import { type Clock, systemClock } from '../../../bridge/shared/clock';
import { type AppSettings, readAppSettings } from '../../app/app-settings';
import { type SkillsStore, skillsStore } from '../../skills';
import { playSound, type Sound } from './sounds';
import { type Archive, databaseArchive } from './storage/archive';

export type { Clock };

export type PageEvent = 'visible' | 'hidden' | 'leaving' | 'online' | 'offline';

/** What the window tells about itself. */
export interface Page {
  on(event: PageEvent, listener: () => void): () => void;
  isVisible(): boolean;
}

export type KeyValueStore = Pick<Storage, 'getItem' | 'setItem' | 'removeItem' | 'key' | 'length'>;

/** Files that the user has picked. */
export interface FileReading {
  /** In base64. */
  read(file: File): Promise<string>;
  /** The size of an image in pixels. */
  measure(file: File): Promise<{ width: number; height: number }>;
  /** An address that shows an image, until it is forgotten. */
  preview(file: File): string;
  forget(preview: string): void;
}

/** Everything outside the conversation core that it talks to. */
export interface Surroundings {
  api: BridgeApi;
  storage: KeyValueStore;
  archive: Archive;
  clock: Clock;
  page: Page;
  files: FileReading;
  settings: (userId: string) => AppSettings;
  playSound: (kind: Sound) => void;
  skills: Pick<SkillsStore, 'openFor' | 'called' | 'countRun'>;
}

const page: Page = {
  isVisible: () => document.visibilityState === 'visible',
  on(event, listener) {
    if (event === 'visible' || event === 'hidden') {
      // Both events come from one `visibilitychange`, so the state decides whether this listener
      // is meant. The wrapper is kept in a constant because removal needs the very same function.
      const heard = () => document.visibilityState === event && listener();
      document.addEventListener('visibilitychange', heard);
      return () => document.removeEventListener('visibilitychange', heard);
    }
    // Only `leaving` needs another name; `online` and `offline` are what the window itself calls
    // them.
    const name = event === 'leaving' ? 'pagehide' : event;
    window.addEventListener(name, listener);
    return () => window.removeEventListener(name, listener);
  },
};

const files: FileReading = {
  read: (file) =>
    new Promise((resolve, reject) => {
      const reader = new FileReader();
      // A data URL such as "data:image/png;base64,AAAA" is cut up to its first comma, which leaves
      // "AAAA".
      reader.onload = () => resolve(String(reader.result).replace(/^[^,]*,/, ''));
      reader.onerror = () => reject(reader.error);
      reader.readAsDataURL(file);
    }),
  measure: async (file) => {
    const image = await createImageBitmap(file);
    const { width, height } = image;
    // The size is taken out before this, because a closed bitmap reports 0 by 0.
    image.close();
    return { width, height };
  },
  preview: (file) => URL.createObjectURL(file),
  // Until then the address keeps the file's data alive for as long as the document lives.
  forget: (preview) => URL.revokeObjectURL(preview),
};

export function browserSurroundings(): Surroundings {
  return {
    api: window.api,
    storage: window.localStorage,
    archive: databaseArchive(),
    clock: systemClock,
    page,
    files,
    settings: readAppSettings,
    playSound,
    skills: skillsStore,
  };
}
