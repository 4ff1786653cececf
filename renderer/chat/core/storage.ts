import { endUnfinished } from './messages';
import type { KeyValueStore } from './surroundings';
import type { AgentMessage, ChatMessage, ConversationTask } from './types';

const STORAGE_VERSION_KEY = 'tindral_storage_version';
const STORAGE_VERSION = 'v8';
const PREV_STORAGE_VERSION = 'v7';
const TRANSCRIPTS = `tindral_task_msgs_${STORAGE_VERSION}_`;
const VERSIONED_KEYS = /^tindral_(projects|messages|tasks|task_msgs)_/;

const MAX_STORED_MESSAGES = 100;
const MAX_STORED_SNAPSHOTS = 10;

/** Makes way for this version where an earlier one has stored something. */
export function initializeStorage(storage: KeyValueStore): void {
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
    }
    storage.setItem(STORAGE_VERSION_KEY, STORAGE_VERSION);
  } catch (error) {
    console.error('[Persistence] Failed to initialize storage:', error);
  }
}

function keysOf(storage: KeyValueStore): string[] {
  return Array.from({ length: storage.length }, (_, index) => storage.key(index) ?? '');
}

/** One user's conversations as they lie in local storage. Savers tell whether they succeeded. */
export class ConversationStorage {
  constructor(
    private readonly storage: KeyValueStore,
    private readonly userId: string,
    /** Called whenever something could not be written. */
    private readonly onSaveFailed: () => void = () => {},
  ) {}

  loadTasks(): ConversationTask[] {
    const tasks = this.readList<ConversationTask>(this.tasksKey, 'tasks', 'id');
    const migrated = this.migratePrevious(tasks);
    return migrated ? [migrated, ...tasks] : tasks;
  }

  saveTasks(tasks: readonly ConversationTask[]): boolean {
    return this.write(this.tasksKey, 'tasks', tasks);
  }

  /** No run outlives the page that followed it, so what was unfinished then has ended. */
  loadTaskMessages(taskId: string): readonly ChatMessage[] {
    const stored = this.readList<ChatMessage>(this.messagesKey(taskId), 'task messages', 'content');
    return endUnfinished(stored.map(revive));
  }

  saveTaskMessages(taskId: string, messages: readonly ChatMessage[]): boolean {
    const key = this.messagesKey(taskId);
    const stored = messages.slice(-MAX_STORED_MESSAGES).map(bounded);
    return this.write(key, 'task messages', stored, () => stored.map(withoutToolOutputs));
  }

  deleteTaskMessages(taskId: string): void {
    try {
      this.storage.removeItem(this.messagesKey(taskId));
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
    if (!this.saveTaskMessages(task.id, messages)) return undefined;
    if (!this.saveTasks([task, ...tasks])) {
      this.deleteTaskMessages(task.id);
      return undefined;
    }
    this.storage.removeItem(key);
    return task;
  }

  /** What is damaged in a list is left out: one odd entry must not keep the window from opening. */
  private readList<T>(key: string, what: string, text: keyof T): T[] {
    try {
      const value: unknown = JSON.parse(this.storage.getItem(key) ?? '[]');
      if (!Array.isArray(value)) throw new Error('Not a list');
      return value.filter((entry) => typeof entry?.[text] === 'string');
    } catch (error) {
      console.error(`[Persistence] Failed to load ${what}:`, error);
      return [];
    }
  }

  private write(key: string, what: string, value: unknown, smaller = () => value): boolean {
    try {
      this.storage.setItem(key, JSON.stringify(value));
      return true;
    } catch {
      // Full, most likely.
    }
    try {
      this.makeRoom();
      this.storage.setItem(key, JSON.stringify(smaller()));
      return true;
    } catch (error) {
      console.error(`[Persistence] Failed to save ${what}:`, error);
      this.onSaveFailed();
      return false;
    }
  }

  /** Takes out of every stored transcript what it can spare. */
  private makeRoom(): void {
    for (const key of keysOf(this.storage).filter((name) => name.startsWith(TRANSCRIPTS))) {
      const text = this.storage.getItem(key);
      if (!text?.includes('"output":')) continue;
      const messages: ChatMessage[] = JSON.parse(text);
      this.storage.setItem(key, JSON.stringify(messages.map(withoutToolOutputs)));
    }
  }

  private get tasksKey(): string {
    return `tindral_tasks_${STORAGE_VERSION}_${this.userId}`;
  }

  private messagesKey(taskId: string): string {
    return `${TRANSCRIPTS}${this.userId}_${taskId}`;
  }
}

function isoTime(message: ChatMessage | undefined): string | undefined {
  const time = message?.timestamp;
  return time && !Number.isNaN(time.getTime()) ? time.toISOString() : undefined;
}

/** JSON knows no dates. */
function revive(message: ChatMessage): ChatMessage {
  const timestamp = new Date(message.timestamp);
  if (message.type !== 'agent' || !message.contentHistory) return { ...message, timestamp };
  const contentHistory = message.contentHistory.map((snapshot) => ({
    ...snapshot,
    timestamp: new Date(snapshot.timestamp),
  }));
  return { ...message, timestamp, contentHistory };
}

function bounded(message: ChatMessage): ChatMessage {
  if (message.type !== 'agent' || !message.contentHistory) return message;
  return { ...message, contentHistory: message.contentHistory.slice(-MAX_STORED_SNAPSHOTS) };
}

/** What an agent read is by far the largest part of a transcript, and the one it can spare. */
function withoutToolOutputs(message: ChatMessage): ChatMessage {
  if (message.type !== 'agent' || !message.toolCalls) return message;
  const lean: AgentMessage = {
    ...message,
    toolCalls: message.toolCalls.map(({ output: _, ...call }) => call),
  };
  delete lean.contentHistory;
  return lean;
}
