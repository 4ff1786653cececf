import { endUnfinished } from '../messages/messages';
import type { KeyValueStore } from '../surroundings';
import type { ChatMessage, ConversationTask } from '../types';
import { isOpen, type Project } from '../work/project';
import type { Archive } from './archive';
import { isOnlyTheRest, keysOf, REST_MARK, StorageRoom } from './storage-room';
import { bounded, isoTime, revive, reviveProject, withoutToolOutputs } from './stored-forms';

const STORAGE_VERSION_KEY = 'tindral_storage_version';
const STORAGE_VERSION = 'v8';
const PREV_STORAGE_VERSION = 'v7';
const TASKS = `tindral_tasks_${STORAGE_VERSION}_`;
const PROJECTS = `tindral_projects_${STORAGE_VERSION}_`;
const TRANSCRIPTS = `tindral_task_msgs_${STORAGE_VERSION}_`;
const VERSIONED_KEYS = /^tindral_(projects|messages|tasks|task_msgs)_/;

const MAX_STORED_MESSAGES = 100;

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
      archive.clear().catch((error) => console.error('[Persistence] Old data stays:', error));
    }
    storage.setItem(STORAGE_VERSION_KEY, STORAGE_VERSION);
  } catch (error) {
    console.error('[Persistence] Failed to initialize storage:', error);
  }
}

/**
 * One user's conversations as they lie in local storage, and those used long ago in the archive.
 * Savers tell whether they succeeded.
 */
export class ConversationStorage {
  private readonly room: StorageRoom;
  /** What could not be written yet, while room is being made for it. */
  private readonly waiting = new Map<string, string>();
  /** Transcripts whose earlier part still lies in the archive, which could not be read. */
  private readonly partial = new Set<string>();

  constructor(
    private readonly storage: KeyValueStore,
    private readonly archive: Archive,
    private readonly userId: string,
    /** Called whenever something could not be written. */
    private readonly onSaveFailed: () => void = () => {},
  ) {
    this.room = new StorageRoom(storage, archive, { transcripts: TRANSCRIPTS, tasks: TASKS });
  }

  loadTasks(): ConversationTask[] {
    const tasks = this.readList<ConversationTask>(this.tasksKey, 'tasks', 'id');
    const migrated = this.migratePrevious(tasks);
    return migrated ? [migrated, ...tasks] : tasks;
  }

  saveTasks(tasks: readonly ConversationTask[]): boolean {
    return this.write(this.tasksKey, 'tasks', tasks);
  }

  /** No work outlives the application: what was under way then waits for the user. */
  loadProjects(): Project[] {
    return this.readList<Project>(`${PROJECTS}${this.userId}`, 'projects', 'id').map((stored) => {
      const project = reviveProject(stored);
      if (!isOpen(project)) return project;
      const currentAction = 'Interrupted - needs attention';
      return { ...project, status: 'needs_attention', currentAction };
    });
  }

  saveProjects(projects: readonly Project[]): boolean {
    return this.write(`${PROJECTS}${this.userId}`, 'projects', projects);
  }

  /**
   * A transcript from local storage; nothing when it isn't there, and may be in the archive. No run
   * outlives the page that followed it, so what was unfinished then has ended.
   */
  loadTaskMessages(taskId: string): readonly ChatMessage[] | undefined {
    const key = this.messagesKey(taskId);
    const text = this.storage.getItem(key);
    if (text === null) return undefined;
    if (isOnlyTheRest(text)) this.partial.add(key);
    return this.readMessages(text);
  }

  /** Whether the archive may hold an earlier part of a transcript than local storage. */
  isPartial(taskId: string): boolean {
    return this.partial.has(this.messagesKey(taskId));
  }

  /**
   * A transcript from the archive, which it leaves. While the archive can't be read, what is saved of
   * the conversation counts as the rest of it only.
   */
  async fetchTaskMessages(taskId: string): Promise<readonly ChatMessage[]> {
    const key = this.messagesKey(taskId);
    this.partial.add(key);
    const text = await this.archive.get(key);
    this.partial.delete(key);
    if (text === undefined) return [];
    try {
      const rest = this.storage.getItem(key);
      if (rest === null) this.storage.setItem(key, text);
      else if (isOnlyTheRest(rest)) this.storage.setItem(key, this.join(text, rest));
      await this.archive.remove(key);
    } catch (error) {
      console.warn('[Persistence] A conversation stays in the archive:', error);
    }
    return this.readMessages(text);
  }

  /** A transcript as it is stored, wherever that is, to look through it and let go of it again. */
  async peekTaskMessages(
    taskId: string,
    isPromising: (stored: string) => boolean,
  ): Promise<() => readonly ChatMessage[]> {
    const key = this.messagesKey(taskId);
    const text = this.storage.getItem(key) ?? (await this.archive.get(key));
    const isWorthIt = text !== undefined && isPromising(text);
    return () => (isWorthIt ? this.readMessages(text) : []);
  }

  private join(...texts: string[]): string {
    const parts = texts.map((text) =>
      this.parseList<ChatMessage>(text, 'task messages', 'content'),
    );
    return JSON.stringify(parts.flat());
  }

  private readMessages(text: string): readonly ChatMessage[] {
    const stored = this.parseList<ChatMessage>(text, 'task messages', 'content');
    return endUnfinished(stored.map(revive));
  }

  saveTaskMessages(taskId: string, messages: readonly ChatMessage[]): boolean {
    const key = this.messagesKey(taskId);
    const stored = messages.slice(-MAX_STORED_MESSAGES).map(bounded);
    const mark = this.partial.has(key) ? [REST_MARK] : [];
    const isSaved = this.write(key, 'task messages', [...mark, ...stored], () => [
      ...mark,
      ...stored.map(withoutToolOutputs),
    ]);
    if (isSaved) this.room.keep().catch(tellArchiveFailed);
    return isSaved;
  }

  deleteTaskMessages(taskId: string): void {
    const key = this.messagesKey(taskId);
    this.waiting.delete(key);
    this.partial.delete(key);
    this.archive.remove(key).catch(tellArchiveFailed);
    try {
      this.storage.removeItem(key);
    } catch (error) {
      console.error('[Persistence] Failed to delete task messages:', error);
    }
  }

  /**
   * The previous version kept one transcript; it becomes a conversation. It goes only once its
   * successor is safely written: until then each start tries again.
   */
  private migratePrevious(tasks: ConversationTask[]): ConversationTask | undefined {
    const key = `tindral_messages_${PREV_STORAGE_VERSION}_${this.userId}`;
    const messages = this.readList<ChatMessage>(key, 'tasks', 'content').map(revive);
    if (!messages.length) return undefined;
    const now = new Date().toISOString();
    const task: ConversationTask = {
      id: crypto.randomUUID(),
      name: 'Previous conversation',
      createdAt: isoTime(messages[0]) ?? now,
      updatedAt: now,
      lastMessageAt: isoTime(messages.at(-1)) ?? now,
      firstUserMessage: messages.find(({ type }) => type === 'user')?.content.slice(0, 100),
      messageCount: messages.length,
      hasUnread: false,
    };
    if (!this.saveTaskMessages(task.id, messages) || !this.saveTasks([task, ...tasks])) {
      this.deleteTaskMessages(task.id);
      return undefined;
    }
    this.storage.removeItem(key);
    return task;
  }

  private readList<T>(key: string, what: string, text: keyof T): T[] {
    return this.parseList(this.storage.getItem(key) ?? '[]', what, text);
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

  private write(key: string, what: string, value: unknown, smaller = () => value): boolean {
    this.waiting.delete(key);
    try {
      this.storage.setItem(key, JSON.stringify(value));
      return true;
    } catch {
      // Full, most likely.
    }
    // At once, for this may be the page's last moment.
    this.spareToolOutputs();
    const text = JSON.stringify(smaller());
    try {
      this.storage.setItem(key, text);
      return true;
    } catch (error) {
      console.warn(`[Persistence] No room for ${what}:`, error);
      this.waiting.set(key, text);
      void this.writeWaiting();
      return false;
    }
  }

  /** Takes out of every stored transcript what it can spare. */
  private spareToolOutputs(): void {
    for (const key of keysOf(this.storage).filter((name) => name.startsWith(TRANSCRIPTS))) {
      const text = this.storage.getItem(key);
      if (!text?.includes('"output":')) continue;
      try {
        const messages: ChatMessage[] = JSON.parse(text);
        this.storage.setItem(key, JSON.stringify(messages.map(withoutToolOutputs)));
      } catch {
        // One that is damaged has nothing to spare.
      }
    }
  }

  private async writeWaiting(): Promise<void> {
    try {
      while (this.waiting.size > 0) {
        const hasMoved = await this.room.make();
        for (const [key, text] of this.waiting) {
          try {
            this.storage.setItem(key, text);
            this.waiting.delete(key);
          } catch (error) {
            if (!hasMoved) throw error;
          }
        }
      }
    } catch (error) {
      console.error('[Persistence] Failed to save:', error);
      this.onSaveFailed();
    }
  }

  private get tasksKey(): string {
    return `${TASKS}${this.userId}`;
  }

  private messagesKey(taskId: string): string {
    return `${TRANSCRIPTS}${this.userId}_${taskId}`;
  }
}

function tellArchiveFailed(error: unknown): void {
  console.error('[Persistence] The archive failed:', error);
}
