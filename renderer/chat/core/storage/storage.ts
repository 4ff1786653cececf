import { fieldsOf, parseJson } from '../../../../bridge/shared/json';
import { endUnfinished, interrupt } from '../messages/messages';
import type { KeyValueStore } from '../surroundings';
import type { ChatMessage, Conversation } from '../types';
import { isOpen, type Project } from '../work/project';
import type { Archive } from './archive';
import { KeptTexts, keysOf, recover } from './kept-texts';
import { bounded, isoTime, revive, reviveProject } from './stored-forms';
import { type Stores, unchangeable } from './unchangeable';

const STORAGE_VERSION_KEY = 'tindral_storage_version';
const STORAGE_VERSION = 'v8';
const PREV_STORAGE_VERSION = 'v7';
const TASKS = `tindral_tasks_${STORAGE_VERSION}_`;
const PROJECTS = `tindral_projects_${STORAGE_VERSION}_`;
const TRANSCRIPTS = `tindral_task_msgs_${STORAGE_VERSION}_`;
/** What was said while the earlier part of a transcript could not be read. */
const ADDITIONS = `tindral_task_more_${STORAGE_VERSION}_`;
/** Drafts stay whatever the version is, so their key stays, too. */
const DRAFTS = 'tindral_draft_v8_';
const VERSIONED_KEYS = /^tindral_(projects|messages|tasks|task_msgs|task_more)_/;

/** What is kept of a transcript: its latest messages. */
export const MAX_STORED_MESSAGES = 100;

const isTranscript = (key: string) => key.startsWith(TRANSCRIPTS);

const TRY_AGAIN_MS = 1_000;
const MAX_TRIES = 10;

/**
 * Brings back what a crash has taken from local storage. Conversations may be opened afterwards, however
 * long that takes: whoever writes before would write older ones over them. Resolves to where they are kept
 * from then on.
 */
export async function recoverStorage(storage: KeyValueStore, archive: Archive): Promise<Stores> {
  for (let tries = 1; tries <= MAX_TRIES; tries++) {
    try {
      const wasLost = await recover(storage, archive, isTranscript, (error) => {
        if (tries < MAX_TRIES) throw error;
        console.error('[Persistence] A single change could not be recovered:', error);
      });
      // Only this version leaves anything to recover.
      if (wasLost) storage.setItem(STORAGE_VERSION_KEY, STORAGE_VERSION);
      return { storage, archive };
    } catch (error) {
      console.error('[Persistence] The latest changes could not be recovered:', error);
      await new Promise((resolve) => setTimeout(resolve, TRY_AGAIN_MS));
    }
  }
  return unchangeable({ storage, archive });
}

/** Makes way for this version where an earlier one has stored something. */
export function initializeStorage(storage: KeyValueStore, archive: Archive): void {
  try {
    const found = storage.getItem(STORAGE_VERSION_KEY);
    if (found === STORAGE_VERSION) return;
    if (found === PREV_STORAGE_VERSION) {
      console.log('[Persistence] Migrating storage from v7 to v8');
    } else {
      console.log(
        `[Persistence] Storage version changed from ${found} to v8, clearing versioned data`,
      );
      for (const key of keysOf(storage)) if (VERSIONED_KEYS.test(key)) storage.removeItem(key);
      // Without a version there is nothing old in the archive, or it could not be read.
      if (found !== null)
        archive.clear().catch((error) => console.error('[Persistence] Old data stays:', error));
    }
    storage.setItem(STORAGE_VERSION_KEY, STORAGE_VERSION);
  } catch (error) {
    console.error('[Persistence] Failed to initialize storage:', error);
  }
}

/** One user's conversations, as they are kept. */
export class ConversationStorage {
  private readonly texts: KeptTexts;
  /** Conversations whose work ended with the application, until they are saved anew. */
  private readonly cutOff = new Set<string>();

  constructor(
    private readonly storage: KeyValueStore,
    archive: Archive,
    private readonly userId: string,
    /** Called whenever something could not be written. */
    onSaveFailed: () => void = () => {},
  ) {
    this.texts = new KeptTexts(storage, archive, isTranscript, onSaveFailed);
  }

  loadConversations(): Conversation[] {
    const conversations = this.readList<Conversation>(TASKS + this.userId, 'tasks', 'id');
    const migrated = this.migratePrevious(conversations);
    return migrated ? [migrated, ...conversations] : conversations;
  }

  saveConversations(conversations: readonly Conversation[]): boolean {
    return this.texts.write(TASKS + this.userId, JSON.stringify(conversations));
  }

  /** No work outlives the application: what was under way then waits for the user. */
  loadProjects(): Project[] {
    return this.readList<Project>(PROJECTS + this.userId, 'projects', 'id').map((stored) => {
      const project = reviveProject(stored);
      if (!isOpen(project)) return project;
      this.cutOff.add(project.conversationId);
      const currentAction = 'Interrupted - needs attention';
      return { ...project, status: 'needs_attention', currentAction };
    });
  }

  saveProjects(projects: readonly Project[]): void {
    this.texts.write(PROJECTS + this.userId, JSON.stringify(projects));
  }

  /** What the user has written and not sent, each text under what it is meant for. */
  loadDrafts(): Record<string, string> {
    const drafts = Object.entries(fieldsOf(parseJson(this.texts.read(DRAFTS + this.userId))));
    return Object.fromEntries(drafts.map(([name, text]) => [name, String(text)]));
  }

  saveDrafts(drafts: Record<string, string>): void {
    this.texts.write(DRAFTS + this.userId, JSON.stringify(drafts));
  }

  /**
   * A transcript from local storage; nothing when it isn't there, and may be in the archive. No run
   * outlives the page that followed it, so what was unfinished then has ended.
   */
  loadMessages(conversationId: string): readonly ChatMessage[] | undefined {
    const text = this.texts.read(this.keyOf(conversationId));
    return text === null ? undefined : this.readTranscript(conversationId, text);
  }

  /** What was added to a transcript while its earlier part could not be read. */
  loadAdditions(conversationId: string): readonly ChatMessage[] {
    return this.readMessages(this.texts.read(this.additionsKeyOf(conversationId)) ?? '[]');
  }

  async fetchMessages(conversationId: string): Promise<readonly ChatMessage[]> {
    return this.readTranscript(
      conversationId,
      (await this.texts.fetch(this.keyOf(conversationId))) ?? '[]',
    );
  }

  /** A transcript as it is stored, wherever that is, to look through it and let go of it again. */
  async peekMessages(
    conversationId: string,
    isPromising: (stored: string) => boolean,
  ): Promise<() => readonly ChatMessage[]> {
    const key = this.keyOf(conversationId);
    const text = this.texts.read(key) ?? (await this.texts.fetch(key));
    const isWorthIt = text !== undefined && isPromising(text);
    return () => (isWorthIt ? this.readMessages(text) : []);
  }

  saveMessages(conversationId: string, messages: readonly ChatMessage[]): boolean {
    this.cutOff.delete(conversationId);
    const isSaved = this.texts.write(this.keyOf(conversationId), storedForm(messages));
    const additions = this.additionsKeyOf(conversationId);
    if (this.texts.read(additions) !== null) this.texts.remove(additions);
    return isSaved;
  }

  /** Saves what was said in a conversation whose earlier part could not be read. */
  saveAdditions(conversationId: string, messages: readonly ChatMessage[]): void {
    this.texts.write(this.additionsKeyOf(conversationId), storedForm(messages));
  }

  /** Whether a transcript can be read again as it was last saved. */
  isKept(conversationId: string): boolean {
    return this.texts.isKept(this.keyOf(conversationId));
  }

  deleteMessages(conversationId: string): void {
    this.texts.remove(this.keyOf(conversationId));
    this.texts.remove(this.additionsKeyOf(conversationId));
  }

  /**
   * The previous version kept one transcript; it becomes a conversation. It goes only once its
   * successor is safely written: until then each start tries again.
   */
  private migratePrevious(conversations: Conversation[]): Conversation | undefined {
    const key = `tindral_messages_${PREV_STORAGE_VERSION}_${this.userId}`;
    const messages = this.readList<ChatMessage>(key, 'tasks', 'content').map(revive);
    if (!messages.length) return undefined;
    const now = new Date().toISOString();
    const conversation: Conversation = {
      id: crypto.randomUUID(),
      name: 'Previous conversation',
      createdAt: isoTime(messages[0]) ?? now,
      updatedAt: now,
      lastMessageAt: isoTime(messages.at(-1)) ?? now,
      firstUserMessage: messages.find(({ type }) => type === 'user')?.content.slice(0, 100),
      messageCount: messages.length,
      hasUnread: false,
    };
    if (
      !this.saveMessages(conversation.id, messages) ||
      !this.saveConversations([conversation, ...conversations])
    ) {
      this.deleteMessages(conversation.id);
      return undefined;
    }
    this.storage.removeItem(key);
    return conversation;
  }

  private readList<T>(key: string, what: string, text: keyof T): T[] {
    return this.parseList(this.texts.read(key) ?? '[]', what, text);
  }

  /** What is damaged in a list is left out: one odd entry must not keep the window from opening. */
  private parseList<T>(stored: string, what: string, text: keyof T): T[] {
    try {
      const value: unknown = JSON.parse(stored);
      if (!Array.isArray(value)) throw new Error('Not a list');
      return value.filter((entry) => typeof entry?.[text] === 'string');
    } catch (error) {
      console.error(`[Persistence] Failed to load ${what}:`, error);
      return [];
    }
  }

  /** Nothing comes any more of a search or the like that went on after the last reply. */
  private readTranscript(conversationId: string, text: string): readonly ChatMessage[] {
    const messages = this.readMessages(text);
    const isCutOff = this.cutOff.has(conversationId) && messages.at(-1)?.type === 'agent';
    return isCutOff ? interrupt(messages) : messages;
  }

  private readMessages(text: string): readonly ChatMessage[] {
    const stored = this.parseList<ChatMessage>(text, 'task messages', 'content');
    return endUnfinished(stored.map(revive));
  }

  private keyOf(conversationId: string): string {
    return `${TRANSCRIPTS}${this.userId}_${conversationId}`;
  }

  private additionsKeyOf(conversationId: string): string {
    return `${ADDITIONS}${this.userId}_${conversationId}`;
  }
}

const storedForm = (messages: readonly ChatMessage[]) =>
  JSON.stringify(messages.slice(-MAX_STORED_MESSAGES).map(bounded));
