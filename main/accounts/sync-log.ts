import { randomBytes } from 'node:crypto';
import { appendFileSync, mkdirSync, readFileSync, statSync } from 'node:fs';
import { dirname } from 'node:path';
import type { AccountEvent } from '../../bridge/accounts';
import { writeFileWhole } from '../shell/write-file';
import type { NormalizedContact } from './contacts';

interface EntryOf<Type extends string, Data> {
  type: Type;
  ts: string;
  synced: boolean;
  id: string;
  data: Data;
  /** Whose accounts it belongs to; without one, it is the next user's to sign in. */
  user_id?: string;
}
export type ContactEntry = EntryOf<'contact', NormalizedContact>;
type EventEntry = EntryOf<'event', AccountEvent>;
export type LogEntry = ContactEntry | EventEntry;

const MAX_FILE_BYTES = 10 * 1024 * 1024;
const MAX_ENTRIES = 5000;
const KEPT_ENTRIES = 4000;

/**
 * What the backend doesn't know yet: one line of a file each, so that it outlasts a quit or a crash.
 * An entry leaves the file once the backend has it.
 */
export class SyncLog {
  private entries: LogEntry[] | undefined;
  /** The file may end in the middle of a line. */
  private isTorn = false;

  constructor(private readonly path: string) {}

  /** Writes all of them at once. Fails when that can't be done. */
  append<Type extends LogEntry['type']>(
    type: Type,
    data: Extract<LogEntry, { type: Type }>['data'][],
    userId: string | null,
  ): void {
    this.makeRoom();
    const user_id = userId ?? undefined;
    const ts = new Date().toISOString();
    const added = data.map((one) => {
      const id = `wal_${randomBytes(6).toString('hex')}`;
      return { type, ts, synced: false, id, data: one, user_id } as LogEntry;
    });
    mkdirSync(dirname(this.path), { recursive: true });
    const wasTorn = this.isTorn;
    this.isTorn = true;
    appendFileSync(this.path, (wasTorn ? '\n' : '') + linesOf(added), { mode: 0o600 });
    this.isTorn = false;
    this.load().push(...added);
  }

  waitingFor(userId: string): LogEntry[] {
    return this.load().filter(({ user_id = userId }) => user_id === userId);
  }

  remove(gone: readonly LogEntry[]): void {
    if (gone.length === 0) return;
    const ids = new Set(gone.map(({ id }) => id));
    this.replace(this.load().filter(({ id }) => !ids.has(id)));
  }

  /** A file that is there and can't be read must not be taken for an empty one: that would wipe it. */
  private load(): LogEntry[] {
    if (this.entries) return this.entries;
    const text = readIfThere(this.path);
    const lines = text.split('\n').filter((line) => line.trim());
    const entries = lines.flatMap(parse);
    const broken = lines.length - entries.length;
    if (broken > 0) console.warn(`[WAL] Skipped ${broken} corrupted lines`);
    this.isTorn = text !== '' && !text.endsWith('\n');
    this.entries = entries.filter(({ synced }) => !synced);
    return this.entries;
  }

  /** Nobody may be signed in for a long time: the oldest make room for what is new. */
  private makeRoom(): void {
    const { length } = this.load();
    const isLong = length >= MAX_ENTRIES;
    const isLarge = length > 1 && sizeOf(this.path) > MAX_FILE_BYTES;
    if (!isLong && !isLarge) return;
    const kept = Math.min(isLong ? KEPT_ENTRIES : length, isLarge ? Math.ceil(length / 2) : length);
    console.warn(`[WAL] ${length} unsynced entries, dropping the oldest ${length - kept}`);
    this.replace(this.load().slice(-kept));
  }

  private replace(entries: LogEntry[]): void {
    writeFileWhole(this.path, linesOf(entries), { mode: 0o600 });
    this.entries = entries;
    this.isTorn = false;
  }
}

const linesOf = (entries: LogEntry[]) =>
  entries.map((entry) => `${JSON.stringify(entry)}\n`).join('');

function parse(line: string): LogEntry[] {
  try {
    const entry = JSON.parse(line);
    return entry?.id && entry.data ? [entry] : [];
  } catch {
    return [];
  }
}

function readIfThere(path: string): string {
  try {
    return readFileSync(path, 'utf8');
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return '';
    throw error;
  }
}

const sizeOf = (path: string) => statSync(path, { throwIfNoEntry: false })?.size ?? 0;
