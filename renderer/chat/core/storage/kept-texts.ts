import type { KeyValueStore } from '../surroundings';
import type { Archive } from './archive';

/** The last save that local storage knows of. */
const LAST_SAVE = 'tindral_last_save';

/** Transcripts may take this many characters of the some five million that local storage holds. */
const MOST = 3_000_000;
/** What is left after making room: next time is then a while away. */
const COMFORTABLE = 2_000_000;

/**
 * Texts in two places. The archive has the newest of each: it is on disk at once. Local storage answers
 * without a wait, but reaches the disk minutes later, and has no room for every transcript.
 */
export class KeptTexts {
  /** What the archive alone has as it is now. */
  private readonly outdated = new Set<string>();
  private lastSave: number;
  private isMakingRoom = false;

  constructor(
    private readonly storage: KeyValueStore,
    private readonly archive: Archive,
    /** Whether the archive will do for a text, so that it can make way. */
    private readonly canWait: (key: string) => boolean,
    /** Called whenever a text could be written nowhere. */
    private readonly onFailure: () => void,
  ) {
    this.lastSave = Number(storage.getItem(LAST_SAVE));
  }

  /** A text from local storage; null when it isn't there, and may be in the archive. */
  read(key: string): string | null {
    return this.outdated.has(key) ? null : this.storage.getItem(key);
  }

  /** A text from the archive. */
  async fetch(key: string): Promise<string | undefined> {
    return (await this.archive.get(key)) || undefined;
  }

  /** Whether a text can be read again as it was last written. */
  isKept(key: string): boolean {
    return !this.outdated.has(key);
  }

  /** Answers whether there was room in local storage, too. */
  write(key: string, text: string): boolean {
    this.lastSave += 1;
    const isHere = this.writeHere(key, text);
    void this.writeArchive(key, text);
    if (!isHere || this.canWait(key)) void this.makeRoom();
    return isHere;
  }

  /** The archive remembers that a text is gone: after a crash local storage may have it again. */
  remove(key: string): void {
    this.lastSave += 1;
    this.forget(key);
    void this.writeArchive(key, '');
  }

  private async writeArchive(key: string, text: string): Promise<void> {
    try {
      await this.archive.put(key, text, this.lastSave);
      // What is not here is looked for in the archive.
      if (this.outdated.has(key) && this.canWait(key)) this.forget(key);
    } catch (error) {
      console.error('[Persistence] The archive could not be written:', error);
      // Local storage takes texts into memory first, and may never bring them to a full disk.
      const isFull = error instanceof DOMException && error.name === 'QuotaExceededError';
      if (this.outdated.has(key) || isFull) this.onFailure();
    }
  }

  private writeHere(key: string, text: string): boolean {
    try {
      this.storage.setItem(key, text);
    } catch {
      // Full, most likely.
      this.outdated.add(key);
      return false;
    }
    this.outdated.delete(key);
    this.noteSave();
    return true;
  }

  private forget(key: string): void {
    this.storage.removeItem(key);
    this.outdated.delete(key);
    this.noteSave();
  }

  /** While something here is outdated, a new start has to look for it in the archive. */
  private noteSave(): void {
    if (this.outdated.size > 0) return;
    try {
      this.storage.setItem(LAST_SAVE, String(this.lastSave));
    } catch {
      // The next start then takes from the archive what is here as well.
    }
  }

  /** The texts that were saved longest ago are left to the archive. */
  private async makeRoom(): Promise<void> {
    const size = this.size();
    const isFull = this.outdated.size > 0;
    if (this.isMakingRoom || !(isFull || size > MOST)) return;
    this.isMakingRoom = true;
    try {
      const order = [...(await this.archive.savedAfter(0)).keys()];
      const keys = this.keysThatCanWait().sort((a, b) => order.indexOf(a) - order.indexOf(b));
      let left = size;
      for (const key of keys) {
        if (left <= (isFull ? size / 2 : COMFORTABLE)) break;
        const text = this.read(key);
        if (text === null) continue;
        // It may never have been there.
        await this.archive.put(key, text, this.lastSave);
        // Somebody has written to it meanwhile: it is not that old.
        if (this.read(key) !== text) continue;
        this.forget(key);
        left -= text.length;
      }
    } catch (error) {
      console.error('[Persistence] No room could be made:', error);
    }
    this.isMakingRoom = false;
  }

  private size(): number {
    return this.keysThatCanWait().reduce((sum, key) => sum + (this.read(key)?.length ?? 0), 0);
  }

  private keysThatCanWait(): string[] {
    return keysOf(this.storage).filter(this.canWait);
  }
}

/**
 * After a crash local storage may be as it was minutes before. Takes what was saved since from the
 * archive, or leaves it there. Answers whether there was anything.
 */
export async function recover(
  storage: KeyValueStore,
  archive: Archive,
  canWait: (key: string) => boolean,
  /** Hears of a text that could not be read. Unless it throws, that text stays as it is. */
  onUnreadable: (error: unknown) => void,
): Promise<boolean> {
  const lost = await archive.savedAfter(Number(storage.getItem(LAST_SAVE)));
  const keys = [...lost.keys()];
  for (const key of keys.filter(canWait)) storage.removeItem(key);
  for (const key of keys.filter((key) => !canWait(key))) {
    let text: string | undefined;
    try {
      text = await archive.get(key);
    } catch (error) {
      onUnreadable(error);
      continue;
    }
    if (text) storage.setItem(key, text);
    else storage.removeItem(key);
  }
  const lastSave = [...lost.values()].at(-1);
  if (lastSave !== undefined) storage.setItem(LAST_SAVE, String(lastSave));
  return lost.size > 0;
}

export function keysOf(storage: KeyValueStore): string[] {
  return Array.from({ length: storage.length }, (_, index) => storage.key(index) ?? '');
}
