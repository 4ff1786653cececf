import { Observable } from '../../app/observable';
import type { ConversationStorage } from './storage/storage';
import type { Clock } from './surroundings';
import type { Transcripts } from './transcripts';
import type { ConversationTask } from './types';

export const DEFAULT_TASK_NAME = 'New conversation';

/** By their latest message; those without one by their latest change. */
export function latestFirst(tasks: readonly ConversationTask[]): ConversationTask[] {
  return tasks.toSorted((a, b) => lastUse(b).localeCompare(lastUse(a)));
}

export const lastUse = ({ lastMessageAt, updatedAt }: ConversationTask) =>
  lastMessageAt ?? updatedAt ?? '';

/** Unread without a message: one was refused, and its text waits to be taken up again. */
export const hasContent = ({ messageCount, hasUnread }: ConversationTask) =>
  messageCount > 0 || hasUnread;

/** The user's conversations in order of creation, and which one is open. */
export class Conversations {
  readonly tasks: Observable<readonly ConversationTask[]>;
  readonly activeTaskId = new Observable<string | undefined>(undefined);

  constructor(
    private readonly storage: ConversationStorage,
    private readonly transcripts: Transcripts,
    private readonly clock: Clock,
  ) {
    this.tasks = new Observable<readonly ConversationTask[]>(storage.loadTasks());
  }

  find(taskId: string): ConversationTask | undefined {
    return this.tasks.value.find(({ id }) => id === taskId);
  }

  /** Opens a fresh conversation: the last one, if nobody has said anything in it yet. */
  createTask(): ConversationTask {
    const last = this.tasks.value.at(-1);
    const isFresh = last?.messageCount === 0 && last.name === DEFAULT_TASK_NAME;
    if (isFresh && this.transcripts.of(last.id).value.length === 0) {
      this.activeTaskId.set(last.id);
      return last;
    }
    const task = this.addTask(crypto.randomUUID(), DEFAULT_TASK_NAME);
    this.activeTaskId.set(task.id);
    return task;
  }

  /** Makes sure of a conversation that the agent begins by itself; it opens nothing. */
  ensureTask(id: string, name: string): void {
    if (!this.find(id)) this.addTask(id, name);
  }

  private addTask(id: string, name: string): ConversationTask {
    const now = this.now();
    const task: ConversationTask = {
      id,
      name,
      status: 'active',
      createdAt: now,
      updatedAt: now,
      messageCount: 0,
      hasUnread: false,
    };
    this.transcripts.begin(id);
    this.setTasks([...this.tasks.value, task]);
    return task;
  }

  switchTask(taskId: string): void {
    if (taskId === this.activeTaskId.value || !this.find(taskId)) return;
    this.activeTaskId.set(taskId);
    this.transcripts.complete(taskId);
    this.updateTask(taskId, { hasUnread: false });
  }

  renameTask(taskId: string, name: string): void {
    this.updateTask(taskId, { name });
  }

  deleteTask(taskId: string): void {
    this.setTasks(this.tasks.value.filter(({ id }) => id !== taskId));
    if (taskId === this.activeTaskId.value) {
      const next = this.tasks.value[0];
      this.activeTaskId.set(next?.id);
      if (next) this.updateTask(next.id, { hasUnread: false });
    }
    this.transcripts.drop(taskId);
  }

  updateTask(taskId: string, updates: Partial<Omit<ConversationTask, 'id'>>): void {
    if (!this.find(taskId)) return;
    this.setTasks(
      this.tasks.value.map((task) =>
        task.id === taskId ? { ...task, ...updates, updatedAt: this.now() } : task,
      ),
    );
  }

  /** There is news in a conversation: worth a mark unless the user is looking at it. */
  markUnread(taskId: string): void {
    if (taskId === this.activeTaskId.value || this.find(taskId)?.hasUnread !== false) return;
    this.updateTask(taskId, { hasUnread: true });
  }

  /** Notes that `count` messages more were said in a conversation. */
  countMessages(taskId: string, count: number): void {
    const task = this.find(taskId);
    if (!task) return;
    this.updateTask(taskId, {
      messageCount: task.messageCount + count,
      lastMessageAt: this.now(),
      hasUnread: task.hasUnread || taskId !== this.activeTaskId.value,
    });
  }

  private setTasks(tasks: readonly ConversationTask[]): void {
    this.tasks.set(tasks);
    this.storage.saveTasks(tasks);
  }

  private now(): string {
    return new Date(this.clock.now()).toISOString();
  }
}
