import type { BridgeApi } from '../../../bridge';
import { messageOf } from '../../../bridge/message-of';
import { readRunningSkill } from '../../../bridge/running-skill';
import { formatFriendlyError } from '../../app/friendly-errors';
import type { Activity, PendingSend } from './activity';
import type { Conversations } from './conversations';
import { createStatusMessage, createUserMessage } from './messages';
import type { Clock } from './surroundings';
import type { Titles } from './titles';
import type { Transcripts } from './transcripts';
import { buildMoltbotPriorContext, buildRouterHistory } from './turns';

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
   * Sends a text in a conversation and resolves true once the main process has taken it. When it
   * resolves false, the text is out of the transcript again and the reason stands there instead.
   */
  async send(taskId: string, text: string): Promise<boolean> {
    const earlier = this.deps.transcripts.of(taskId).value;
    const message = createUserMessage(text, this.deps.clock.now());
    this.deps.transcripts.add(taskId, message);
    const takeBack = this.record(taskId, text);
    const pending = this.deps.activity.sendBegins(taskId);

    const failure = await this.deliver(taskId, text, earlier, pending);
    if (failure === undefined) {
      pending.isTaken = true;
      return true;
    }
    pending.end();
    takeBack();
    this.deps.transcripts.remove(taskId, message.id);
    this.tellError(taskId, failure);
    return false;
  }

  tellError(taskId: string, technicalError: string): void {
    if (!this.deps.conversations.find(taskId)) return;
    const text = formatFriendlyError(technicalError);
    this.deps.transcripts.add(taskId, createStatusMessage(text, 'error', this.deps.clock.now()));
    this.deps.conversations.markUnread(taskId);
  }

  /** Answers what went wrong, if anything did. */
  private async deliver(
    taskId: string,
    text: string,
    earlier: Parameters<typeof buildRouterHistory>[0],
    pending: PendingSend,
  ): Promise<string | undefined> {
    try {
      if (!(await this.hasOwnKey()) && !(await this.deps.api.checkHealth())) {
        return 'backend_unavailable';
      }
      // Stopped before it was off.
      if (pending.isStopped) return undefined;
      const result = await this.deps.api.sendMessage(
        text,
        taskId,
        buildRouterHistory(earlier),
        buildMoltbotPriorContext(earlier) || undefined,
      );
      return result.success ? undefined : result.error || 'Failed to send message';
    } catch (error) {
      return messageOf(error);
    }
  }

  /** With a key of their own the user needs no backend. */
  private async hasOwnKey(): Promise<boolean> {
    try {
      return (await this.deps.api.byok.getConfig()).enabled;
    } catch {
      return false;
    }
  }

  /** Notes the message on its conversation; the returned function undoes that. */
  private record(taskId: string, text: string): () => void {
    const task = this.deps.conversations.find(taskId);
    if (!task) return () => {};
    const skill = readRunningSkill(text);
    this.deps.conversations.countMessages(taskId, 1);
    if (!task.firstUserMessage) {
      this.deps.conversations.updateTask(taskId, {
        firstUserMessage: (skill?.name ?? text).slice(0, 200),
      });
    }
    if (task.messageCount === 0) {
      if (skill) this.deps.conversations.renameTask(taskId, skill.name);
      else void this.giveTitle(taskId, text);
    }
    return () =>
      this.deps.conversations.updateTask(taskId, {
        messageCount: Math.max(0, (this.deps.conversations.find(taskId)?.messageCount ?? 1) - 1),
        firstUserMessage: task.firstUserMessage,
        lastMessageAt: task.lastMessageAt,
      });
  }

  private async giveTitle(taskId: string, text: string): Promise<void> {
    const title = await this.deps.titles.of(text);
    // Without one the conversation keeps its first name.
    if (title) this.deps.conversations.renameTask(taskId, title);
  }
}
