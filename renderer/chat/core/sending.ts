/*
 * Brings what the user wrote from the composer to the main process. The message is put into the
 * transcript at once and counted on its conversation, and then delivered: check for a backend or a
 * key, store the files, send. Each of these steps can fail, and the failure comes back to send()
 * as a text instead of an exception. send() then undoes what it had noted and puts the friendly
 * form of that text in place of the message.
 */
import type { BridgeApi } from '../../../bridge';
import { FAILURES } from '../../../bridge/shared/failures';
import { messageOf } from '../../../bridge/shared/message-of';
import { readRunningSkill } from '../../../bridge/shared/running-skill';
import { formatFriendlyError } from '../../app/friendly-errors';
import type { Activity, PendingSend } from './activity';
import type { StagedAttachment } from './attachments/staging';
import { forTheAgent, placeholderFor, storeAttachments } from './attachments/store-attachments';
import { type Conversations, DEFAULT_NAME } from './conversations';
import { createStatusMessage, createUserMessage } from './messages/messages';
import { buildMoltbotPriorContext, buildRouterHistory } from './messages/turns';
import type { Clock } from './surroundings';
import type { Titles } from './titles';
import type { Transcripts } from './transcripts';
import type { ChatMessage, UserMessage } from './types';

interface Deps {
  api: BridgeApi;
  conversations: Conversations;
  transcripts: Transcripts;
  activity: Activity;
  titles: Titles;
  clock: Clock;
}

/** Takes what the user says to the agent. */
export class Sending {
  constructor(private readonly deps: Deps) {}

  /**
   * Sends a text and files in a conversation and resolves true once the main process has taken it. When it
   * resolves false, the message is out of the transcript again and the reason stands there instead.
   */
  async send(
    conversationId: string,
    text: string,
    attachments: readonly StagedAttachment[] = [],
  ): Promise<boolean> {
    // Read before the message is added. Otherwise the message would be told to the agent and the
    // router as something said earlier, on top of being sent.
    const earlier = this.deps.transcripts.of(conversationId).value;
    const message = createUserMessage(text, this.deps.clock.now(), attachments.map(placeholderFor));
    this.deps.transcripts.add(conversationId, message);
    // A message of files alone goes by the name of its first file, which then also serves for the
    // title.
    const takeBack = this.record(conversationId, text || (attachments[0]?.file.name ?? ''));
    // Begun before anything is awaited, so that a stop can be noted on it while files are still
    // being stored.
    const pending = this.deps.activity.sendBegins(conversationId);

    const failure = await this.deliver(message, attachments, earlier, pending);
    if (failure === undefined) {
      // Also reached when the user stopped it before it was sent: that is no failure, and the
      // message stays in the transcript.
      pending.isTaken = true;
      return true;
    }
    pending.end();
    takeBack();
    // The message goes before the reason is added, so the two do not stand in the transcript
    // together.
    this.deps.transcripts.remove(conversationId, message.id);
    this.tellError(conversationId, failure);
    return false;
  }

  tellError(conversationId: string, technicalError: string): void {
    // The conversation may have been deleted while the message was on its way; then there is
    // nowhere to tell it.
    if (!this.deps.conversations.find(conversationId)) return;
    const text = formatFriendlyError(technicalError);
    this.deps.transcripts.add(
      conversationId,
      createStatusMessage(text, 'error', this.deps.clock.now()),
    );
    this.deps.conversations.markUnread(conversationId);
  }

  /** Answers what went wrong, if anything did. */
  private async deliver(
    message: UserMessage,
    attachments: readonly StagedAttachment[],
    earlier: readonly ChatMessage[],
    pending: PendingSend,
  ): Promise<string | undefined> {
    const { api } = this.deps;
    const { conversationId } = pending;
    const { name = '' } = this.deps.conversations.find(conversationId) ?? {};
    // Built from the messages before this one. It is empty when the agent missed nothing.
    const priorContext = buildMoltbotPriorContext(earlier, name);
    try {
      // The key is asked for first: with one of their own, the health of the backend is not even
      // checked.
      if (!(await this.hasOwnKey()) && !(await api.checkHealth())) return FAILURES.backendAway;
      if (attachments.length > 0 && !(await this.store(conversationId, message, attachments))) {
        return FAILURES.filesNotSaved;
      }
      // The last wait before sending. The check below comes after it, so it sees a stop from any
      // of the waits above.
      const wire = await forTheAgent(attachments);
      // Stopped before it was off.
      if (pending.isStopped) return undefined;
      const { content } = message;
      // With files there is one text to send, so the context is put in front of the user's words.
      // Without files it travels separately, together with the history for the router, and an
      // empty context is left out as undefined.
      const result = await (wire.length > 0
        ? api.sendMessageWithAttachments(priorContext + content, wire, conversationId)
        : api.sendMessage(
            content,
            conversationId,
            buildRouterHistory(earlier),
            priorContext || undefined,
          ));
      // `||` and not `??`, because an empty error text would tell the user nothing.
      return result.success ? undefined : result.error || 'Failed to send message';
    } catch (error) {
      return messageOf(error);
    }
  }

  private async store(
    conversationId: string,
    message: UserMessage,
    attachments: readonly StagedAttachment[],
  ): Promise<boolean> {
    const { api, transcripts } = this.deps;
    try {
      const stored = await storeAttachments(api, attachments);
      // Replaces the placeholders by the stored files. The message is found by its id, as others
      // may have been added while the files were being stored.
      transcripts.change(conversationId, (messages) =>
        messages.map((one) => (one.id === message.id ? { ...message, attachments: stored } : one)),
      );
      return true;
    } catch (error) {
      console.error('[Chat] Attachments could not be stored:', error);
      return false;
    }
  }

  /** With a key of their own the user needs no backend. */
  private async hasOwnKey(): Promise<boolean> {
    try {
      // If the setting cannot be read, it counts as no key, and the health check decides.
      return (await this.deps.api.byok.getConfig()).enabled;
    } catch {
      return false;
    }
  }

  /** Notes the message on its conversation; the returned function undoes that. */
  private record(conversationId: string, text: string): () => void {
    // Found before the count goes up. The questions below about a first message, and the undoing,
    // rely on this object still holding the old values.
    const conversation = this.deps.conversations.find(conversationId);
    if (!conversation) return () => {};
    const skill = readRunningSkill(text);
    this.deps.conversations.countMessages(conversationId, 1);
    if (!conversation.firstUserMessage) {
      this.deps.conversations.update(conversationId, {
        firstUserMessage: (skill?.name ?? text).slice(0, 200),
      });
    }
    // A skill brings its own name, so no title is asked for.
    if (conversation.messageCount === 0 && skill) {
      this.deps.conversations.rename(conversationId, skill.name);
    } else if (conversation.messageCount === 0 || conversation.name === DEFAULT_NAME) {
      // Where the first message got no title, the next one asks for it again.
      void this.giveTitle(conversationId, conversation.firstUserMessage || text);
    }
    // The count is taken down from its present value, not set back to the old one, because more
    // may have been said meanwhile: if it went from 3 to 4 and is now 5, it becomes 4. The other
    // two fields return to what they were. The name is not touched.
    return () =>
      this.deps.conversations.update(conversationId, {
        messageCount: Math.max(
          0,
          (this.deps.conversations.find(conversationId)?.messageCount ?? 1) - 1,
        ),
        firstUserMessage: conversation.firstUserMessage,
        lastMessageAt: conversation.lastMessageAt,
      });
  }

  /**
   * Nobody waits for this, so sending is not held up, and a title that arrives after a failed send
   * is still given.
   */
  private async giveTitle(conversationId: string, text: string): Promise<void> {
    const title = await this.deps.titles.of(text);
    // Without one the conversation keeps its first name.
    if (title) this.deps.conversations.rename(conversationId, title);
  }
}
