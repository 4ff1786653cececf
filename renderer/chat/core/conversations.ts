import { Observable } from '../../app/observable';
import type { ConversationStorage } from './storage/storage';
import type { Clock } from './surroundings';
import type { Transcripts } from './transcripts';
import type { Conversation } from './types';

export const DEFAULT_NAME = 'New conversation';

/** By their latest message; those without one by their latest change. */
export function latestFirst(conversations: readonly Conversation[]): Conversation[] {
  return conversations.toSorted((a, b) => lastUse(b).localeCompare(lastUse(a)));
}

export const lastUse = ({ lastMessageAt, updatedAt }: Conversation) =>
  lastMessageAt ?? updatedAt ?? '';

/** Unread without a message: one was refused, and its text waits to be taken up again. */
export const hasContent = ({ messageCount, hasUnread }: Conversation) =>
  messageCount > 0 || hasUnread;

/** The user's conversations in order of creation, and which one is open. */
export class Conversations {
  readonly all: Observable<readonly Conversation[]>;
  readonly activeConversationId = new Observable<string | undefined>(undefined);

  constructor(
    private readonly storage: ConversationStorage,
    private readonly transcripts: Transcripts,
    private readonly clock: Clock,
  ) {
    this.all = new Observable<readonly Conversation[]>(storage.loadConversations());
  }

  find(conversationId: string): Conversation | undefined {
    return this.all.value.find(({ id }) => id === conversationId);
  }

  /** Opens a fresh conversation: the last one, if nobody has said anything in it yet. */
  create(): Conversation {
    const last = this.all.value.at(-1);
    const isFresh = last?.messageCount === 0 && last.name === DEFAULT_NAME;
    if (isFresh && this.transcripts.of(last.id).value.length === 0) {
      this.activeConversationId.set(last.id);
      return last;
    }
    const conversation = this.add(crypto.randomUUID(), DEFAULT_NAME);
    this.activeConversationId.set(conversation.id);
    return conversation;
  }

  /** Makes sure of a conversation that the agent begins by itself; it opens nothing. */
  ensure(id: string, name: string): void {
    if (!this.find(id)) this.add(id, name);
  }

  private add(id: string, name: string): Conversation {
    const now = this.now();
    const conversation: Conversation = {
      id,
      name,
      status: 'active',
      createdAt: now,
      updatedAt: now,
      messageCount: 0,
      hasUnread: false,
    };
    this.transcripts.begin(id);
    this.setAll([...this.all.value, conversation]);
    return conversation;
  }

  switchTo(conversationId: string): void {
    if (conversationId === this.activeConversationId.value || !this.find(conversationId)) return;
    this.activeConversationId.set(conversationId);
    this.transcripts.complete(conversationId);
    this.update(conversationId, { hasUnread: false });
  }

  rename(conversationId: string, name: string): void {
    this.update(conversationId, { name });
  }

  delete(conversationId: string): void {
    this.setAll(this.all.value.filter(({ id }) => id !== conversationId));
    if (conversationId === this.activeConversationId.value) {
      const next = this.all.value[0];
      this.activeConversationId.set(next?.id);
      if (next) this.update(next.id, { hasUnread: false });
    }
    this.transcripts.drop(conversationId);
  }

  update(conversationId: string, updates: Partial<Omit<Conversation, 'id'>>): void {
    if (!this.find(conversationId)) return;
    this.setAll(
      this.all.value.map((conversation) =>
        conversation.id === conversationId
          ? { ...conversation, ...updates, updatedAt: this.now() }
          : conversation,
      ),
    );
  }

  /** There is news in a conversation: worth a mark unless the user is looking at it. */
  markUnread(conversationId: string): void {
    if (
      conversationId === this.activeConversationId.value ||
      this.find(conversationId)?.hasUnread !== false
    )
      return;
    this.update(conversationId, { hasUnread: true });
  }

  /** Notes that `count` messages more were said in a conversation. */
  countMessages(conversationId: string, count: number): void {
    const conversation = this.find(conversationId);
    if (!conversation) return;
    this.update(conversationId, {
      messageCount: conversation.messageCount + count,
      lastMessageAt: this.now(),
      hasUnread: conversation.hasUnread || conversationId !== this.activeConversationId.value,
    });
  }

  private setAll(conversations: readonly Conversation[]): void {
    this.all.set(conversations);
    this.storage.saveConversations(conversations);
  }

  private now(): string {
    return new Date(this.clock.now()).toISOString();
  }
}
