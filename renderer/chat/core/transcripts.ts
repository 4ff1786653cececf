import { Observable } from '../../app/observable';
import { type ConversationStorage, MAX_STORED_MESSAGES } from './storage/storage';
import type { Clock } from './surroundings';
import type { ChatMessage } from './types';

/** What a crash may take. */
const SAVE_AFTER_MS = 2_000;
/** A closed conversation that is longer than this goes back to what is stored of it. */
const LONG = 500;

type Messages = readonly ChatMessage[];

/**
 * The transcript of every conversation, open or not, each in one place only. Whoever writes names
 * the conversation, so nothing that arrives late can end up in another one.
 */
export class Transcripts {
  /** Conversations whose messages are on their way from the archive. */
  readonly arriving = new Observable<ReadonlySet<string>>(new Set());
  private readonly loaded = new Map<string, Observable<Messages>>();
  /** Conversations that are about to be saved, each with what calls that off. */
  private readonly unsaved = new Map<string, () => void>();
  /** Conversations whose earlier part has not been read, or could not be. */
  private readonly incomplete = new Set<string>();

  constructor(
    private readonly storage: ConversationStorage,
    private readonly clock: Clock,
    /** Whether a conversation is open or at work. */
    private readonly isInUse: (conversationId: string) => boolean,
  ) {}

  of(conversationId: string): Observable<Messages> {
    let transcript = this.loaded.get(conversationId);
    if (!transcript) {
      const stored = this.storage.loadMessages(conversationId);
      transcript = new Observable(stored ?? this.storage.loadAdditions(conversationId));
      this.loaded.set(conversationId, transcript);
      if (!stored) void this.fetch(conversationId, transcript);
    }
    return transcript;
  }

  /** What a conversation holds, without loading it for good. */
  readonly peek = async (
    conversationId: string,
    isPromising: (stored: string) => boolean,
  ): Promise<() => Messages> => {
    const transcript = this.loaded.get(conversationId);
    if (transcript && !this.arriving.value.has(conversationId)) return () => transcript.value;
    try {
      return await this.storage.peekMessages(conversationId, isPromising);
    } catch (error) {
      console.warn('[Persistence] A conversation could not be searched:', error);
      return () => [];
    }
  };

  /** A conversation begins: there is nothing to look for. */
  begin(conversationId: string): void {
    this.loaded.set(conversationId, new Observable<Messages>([]));
  }

  /** Tries again to get what could not be read when the conversation was first needed. */
  complete(conversationId: string): void {
    const transcript = this.of(conversationId);
    if (this.incomplete.has(conversationId) && !this.arriving.value.has(conversationId))
      void this.fetch(conversationId, transcript);
  }

  private async fetch(conversationId: string, transcript: Observable<Messages>): Promise<void> {
    this.arriving.set(new Set(this.arriving.value).add(conversationId));
    this.incomplete.add(conversationId);
    try {
      const archived = await this.storage.fetchMessages(conversationId);
      // Deleted meanwhile.
      if (this.loaded.get(conversationId) !== transcript) return;
      this.incomplete.delete(conversationId);
      // Something may have been said meanwhile.
      if (transcript.value.length > 0) this.saveSoon(conversationId);
      if (archived.length > 0) transcript.set([...archived, ...transcript.value]);
    } catch (error) {
      console.error('[Persistence] Failed to load task messages:', error);
    } finally {
      this.arriving.set(new Set([...this.arriving.value].filter((id) => id !== conversationId)));
    }
  }

  /** Replaces a transcript by what `change` makes of it, and saves it soon. */
  change(conversationId: string, change: (messages: Messages) => Messages): void {
    const transcript = this.of(conversationId);
    const next = change(transcript.value);
    if (next === transcript.value) return;
    this.saveSoon(conversationId);
    transcript.set(next);
  }

  /** Adds a message that comes in one piece, and saves it at once. */
  add(conversationId: string, message: ChatMessage): void {
    this.change(conversationId, (messages) => [...messages, message]);
    this.save(conversationId);
  }

  remove(conversationId: string, messageId: string): void {
    this.change(conversationId, (messages) => messages.filter(({ id }) => id !== messageId));
  }

  /** Forgets a conversation and what is stored of it. */
  drop(conversationId: string): void {
    this.unsaved.get(conversationId)?.();
    this.unsaved.delete(conversationId);
    this.loaded.delete(conversationId);
    this.incomplete.delete(conversationId);
    this.storage.deleteMessages(conversationId);
  }

  save(conversationId: string): void {
    const callOff = this.unsaved.get(conversationId);
    if (!callOff) return;
    callOff();
    this.unsaved.delete(conversationId);
    const { value } = this.of(conversationId);
    // Half of it must not take the place of the whole.
    if (this.incomplete.has(conversationId)) this.storage.saveAdditions(conversationId, value);
    else this.storage.saveMessages(conversationId, value);
    this.letGo();
  }

  /** Forgets transcripts that nobody needs now: they are read again when somebody does. */
  letGo(): void {
    for (const [conversationId, { value }] of this.loaded) {
      const isBusy = this.isInUse(conversationId) || this.unsaved.has(conversationId);
      const canBeRead = this.storage.isKept(conversationId) && !this.incomplete.has(conversationId);
      const { length } = value;
      const isWhole = length > 0 && length <= MAX_STORED_MESSAGES;
      if (!isBusy && canBeRead && (isWhole || length > LONG)) this.loaded.delete(conversationId);
    }
  }

  saveAll(): void {
    for (const conversationId of [...this.unsaved.keys()]) this.save(conversationId);
  }

  /** Once for all that comes within a moment. */
  private saveSoon(conversationId: string): void {
    if (this.unsaved.has(conversationId)) return;
    this.unsaved.set(
      conversationId,
      this.clock.after(SAVE_AFTER_MS, () => this.save(conversationId)),
    );
  }
}
