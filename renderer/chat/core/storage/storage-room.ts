import { parseJson } from '../../../../bridge/shared/json';
import type { KeyValueStore } from '../surroundings';
import type { Archive } from './archive';

/** Transcripts may take this many characters of the some five million that local storage holds. */
const MOST = 3_000_000;
/** What is left after moving: next time is then a while away. */
const COMFORTABLE = 2_000_000;

/** Stands before the messages of a transcript whose earlier part is still in the archive. */
export const REST_MARK = { isRest: true };
const REST_BEGINS = `[${JSON.stringify(REST_MARK)}`;

export const isOnlyTheRest = (transcript: string) => transcript.startsWith(REST_BEGINS);

/** Keeps room in local storage: the transcripts that were used longest ago move to the archive. */
export class StorageRoom {
  private moving: Promise<boolean> | undefined;

  constructor(
    private readonly storage: KeyValueStore,
    private readonly archive: Archive,
    private readonly keys: { transcripts: string; tasks: string },
  ) {}

  /** Moves some when there are too many. */
  async keep(): Promise<void> {
    if (!this.moving && this.size() > MOST) await this.reduceTo(COMFORTABLE);
  }

  /** There is no room at all: moves half of them, whatever their size. Answers whether any moved. */
  make(): Promise<boolean> {
    return this.reduceTo(this.size() / 2);
  }

  private reduceTo(size: number): Promise<boolean> {
    this.moving ??= this.move(size).finally(() => {
      this.moving = undefined;
    });
    return this.moving;
  }

  private async move(size: number): Promise<boolean> {
    const before = this.size();
    let left = before;
    for (const key of this.oldestFirst()) {
      if (left <= size) break;
      const text = this.storage.getItem(key);
      // The rest of a transcript must not take the place of what came before it.
      if (text === null || isOnlyTheRest(text)) continue;
      await this.archive.put(key, text);
      // Somebody has written to it meanwhile: it is not that old.
      if (this.storage.getItem(key) !== text) continue;
      this.storage.removeItem(key);
      left -= text.length;
    }
    return left < before;
  }

  private size(): number {
    return this.transcriptKeys().reduce((sum, key) => sum + this.lengthOf(key), 0);
  }

  private lengthOf(key: string): number {
    return this.storage.getItem(key)?.length ?? 0;
  }

  private transcriptKeys(): string[] {
    return keysOf(this.storage).filter((key) => key.startsWith(this.keys.transcripts));
  }

  /** What no list of conversations names comes before everything else. */
  private oldestFirst(): string[] {
    const uses = new Map<string, string>();
    for (const key of keysOf(this.storage).filter((name) => name.startsWith(this.keys.tasks))) {
      const userId = key.slice(this.keys.tasks.length);
      for (const { id, updatedAt } of readTasks(this.storage.getItem(key))) {
        uses.set(`${this.keys.transcripts}${userId}_${id}`, String(updatedAt));
      }
    }
    const useOf = (key: string) => uses.get(key) ?? '';
    return this.transcriptKeys().sort((a, b) => (useOf(a) < useOf(b) ? -1 : 1));
  }
}

export function keysOf(storage: KeyValueStore): string[] {
  return Array.from({ length: storage.length }, (_, index) => storage.key(index) ?? '');
}

function readTasks(text: string | null): { id?: unknown; updatedAt?: unknown }[] {
  const tasks = parseJson(text);
  return Array.isArray(tasks) ? tasks.filter(Boolean) : [];
}
