import type { BridgeApi } from '../../../bridge';
import { type SkillsStore, skillsStore } from '../../skills';
import { type Archive, databaseArchive } from './archive';

/** Time, so that tests can hold it still. */
export interface Clock {
  now(): number;
  /** Runs `action` once after `ms`, unless the returned function is called before. */
  after(ms: number, action: () => void): () => void;
}

export type PageEvent = 'visible' | 'hidden' | 'leaving' | 'online' | 'offline';

/** What the window tells about itself. */
export interface Page {
  on(event: PageEvent, listener: () => void): () => void;
}

export type KeyValueStore = Pick<Storage, 'getItem' | 'setItem' | 'removeItem' | 'key' | 'length'>;

/** Everything outside the conversation core that it talks to. */
export interface Surroundings {
  api: BridgeApi;
  storage: KeyValueStore;
  archive: Archive;
  clock: Clock;
  page: Page;
  skills: Pick<SkillsStore, 'called' | 'countRun'>;
}

const clock: Clock = {
  now: () => Date.now(),
  after: (ms, action) => {
    const timer = setTimeout(action, ms);
    return () => clearTimeout(timer);
  },
};

const page: Page = {
  on(event, listener) {
    if (event === 'visible' || event === 'hidden') {
      const heard = () => document.visibilityState === event && listener();
      document.addEventListener('visibilitychange', heard);
      return () => document.removeEventListener('visibilitychange', heard);
    }
    const name = event === 'leaving' ? 'pagehide' : event;
    window.addEventListener(name, listener);
    return () => window.removeEventListener(name, listener);
  },
};

export function browserSurroundings(): Surroundings {
  return {
    api: window.api,
    storage: window.localStorage,
    archive: databaseArchive(),
    clock,
    page,
    skills: skillsStore,
  };
}
