import { Observable } from '../../app/observable';
import { type ConversationStorage, MAX_STORED_MESSAGES } from './storage/storage';
import type { Clock } from './surroundings';
import type { ChatMessage } from './types';

const QUIET_MS = 2_000;
const LONGEST_WAIT_MS = 10_000;
/** A closed conversation that is longer than this goes back to what is stored of it. */
const LONG = 500;

type Messages = readonly ChatMessage[];

interface Unsaved {
  since: number;
  cancel: () => void;
}

/**
 * The transcript of every conversation, open or not, each in one place only. Whoever writes names
 * the conversation, so nothing that arrives late can end up in another one.
 */
export class Transcripts {
  /** Conversations whose messages are on their way from the archive. */
  readonly arriving = new Observable<ReadonlySet<string>>(new Set());
  private readonly loaded = new Map<string, Observable<Messages>>();
  private readonly unsaved = new Map<string, Unsaved>();
  /** Conversations whose earlier part has not been read, or could not be. */
  private readonly incomplete = new Set<string>();

  constructor(
    private readonly storage: ConversationStorage,
    private readonly clock: Clock,
    /** Whether a conversation is open or at work. */
    private readonly isInUse: (taskId: string) => boolean,
  ) {}

  of(taskId: string): Observable<Messages> {
    let transcript = this.loaded.get(taskId);
    if (!transcript) {
      const stored = this.storage.loadTaskMessages(taskId);
      transcript = new Observable(stored ?? this.storage.loadAdditions(taskId));
      this.loaded.set(taskId, transcript);
      if (!stored) void this.fetch(taskId, transcript);
    }
    return transcript;
  }

  /** What a conversation holds, without loading it for good. */
  readonly peek = async (
    taskId: string,
    isPromising: (stored: string) => boolean,
  ): Promise<() => Messages> => {
    const transcript = this.loaded.get(taskId);
    if (transcript && !this.arriving.value.has(taskId)) return () => transcript.value;
    try {
      return await this.storage.peekTaskMessages(taskId, isPromising);
    } catch (error) {
      console.warn('[Persistence] A conversation could not be searched:', error);
      return () => [];
    }
  };

  /** A conversation begins: there is nothing to look for. */
  begin(taskId: string): void {
    this.loaded.set(taskId, new Observable<Messages>([]));
  }

  /** Tries again to get what could not be read when the conversation was first needed. */
  complete(taskId: string): void {
    const transcript = this.of(taskId);
    if (this.incomplete.has(taskId) && !this.arriving.value.has(taskId))
      void this.fetch(taskId, transcript);
  }

  private async fetch(taskId: string, transcript: Observable<Messages>): Promise<void> {
    this.arriving.set(new Set(this.arriving.value).add(taskId));
    this.incomplete.add(taskId);
    try {
      const archived = await this.storage.fetchTaskMessages(taskId);
      // Deleted meanwhile.
      if (this.loaded.get(taskId) !== transcript) return;
      this.incomplete.delete(taskId);
      // Something may have been said meanwhile.
      if (transcript.value.length > 0) this.saveSoon(taskId);
      if (archived.length > 0) transcript.set([...archived, ...transcript.value]);
    } catch (error) {
      console.error('[Persistence] Failed to load task messages:', error);
    } finally {
      this.arriving.set(new Set([...this.arriving.value].filter((id) => id !== taskId)));
    }
  }

  /** Replaces a transcript by what `change` makes of it, and saves it soon. */
  change(taskId: string, change: (messages: Messages) => Messages): void {
    const transcript = this.of(taskId);
    const next = change(transcript.value);
    if (next === transcript.value) return;
    this.saveSoon(taskId);
    transcript.set(next);
  }

  /** Adds a message that comes in one piece, and saves it at once. */
  add(taskId: string, message: ChatMessage): void {
    this.change(taskId, (messages) => [...messages, message]);
    this.save(taskId);
  }

  remove(taskId: string, messageId: string): void {
    this.change(taskId, (messages) => messages.filter(({ id }) => id !== messageId));
  }

  /** Forgets a conversation and what is stored of it. */
  drop(taskId: string): void {
    this.unsaved.get(taskId)?.cancel();
    this.unsaved.delete(taskId);
    this.loaded.delete(taskId);
    this.incomplete.delete(taskId);
    this.storage.deleteTaskMessages(taskId);
  }

  save(taskId: string): void {
    const waiting = this.unsaved.get(taskId);
    if (!waiting) return;
    waiting.cancel();
    this.unsaved.delete(taskId);
    const { value } = this.of(taskId);
    // Half of it must not take the place of the whole.
    if (this.incomplete.has(taskId)) this.storage.saveAdditions(taskId, value);
    else this.storage.saveTaskMessages(taskId, value);
    this.letGo();
  }

  /** Forgets transcripts that nobody needs now: they are read again when somebody does. */
  letGo(): void {
    for (const [taskId, { value }] of this.loaded) {
      const isBusy = this.isInUse(taskId) || this.unsaved.has(taskId);
      const canBeRead = this.storage.isKept(taskId) && !this.incomplete.has(taskId);
      const { length } = value;
      const isWhole = length > 0 && length <= MAX_STORED_MESSAGES;
      if (!isBusy && canBeRead && (isWhole || length > LONG)) this.loaded.delete(taskId);
    }
  }

  saveAll(): void {
    for (const taskId of [...this.unsaved.keys()]) this.save(taskId);
  }

  /** Waits for a quiet moment, but not for ever: a long reply is never quiet. */
  private saveSoon(taskId: string): void {
    const waiting = this.unsaved.get(taskId);
    waiting?.cancel();
    const now = this.clock.now();
    const since = waiting?.since ?? now;
    const wait = Math.min(QUIET_MS, Math.max(0, since + LONGEST_WAIT_MS - now));
    this.unsaved.set(taskId, {
      since,
      cancel: this.clock.after(wait, () => this.save(taskId)),
    });
  }
}
