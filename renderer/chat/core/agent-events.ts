import type { AgentMessageEvent, ToolCallEvent } from '../../../bridge/agent';
import { wasStopped } from '../../../bridge/shared/was-stopped';
import type { Conversations } from './conversations';
import { filterExtensionReferences } from './messages/browser-advice';
import {
  hasFailed,
  MAX_TOOL_CALLS,
  openCall,
  runMessage,
  withAgentText,
  withToolCall,
} from './messages/run-messages';
import { describeToolCall } from './messages/tool-description';
import type { Clock } from './surroundings';
import type { Transcripts } from './transcripts';
import type { ChatMessage } from './types';
import type { RunNews } from './work/projects';

const REMEMBER_ENDED_MS = 10_000;

/** Folds what the agent sends into the transcript of the conversation it belongs to. */
export class AgentEvents {
  /** Runs that just ended, and how: as the agent said, or because the user stopped them. */
  private readonly ended = new Map<string, 'result' | 'error' | 'stopped'>();
  private readonly conversationOfRun = new Map<string, string>();
  private readonly cappedRuns = new Set<string>();

  constructor(
    private readonly conversations: Conversations,
    private readonly transcripts: Transcripts,
    private readonly clock: Clock,
    private readonly tell: {
      /** Every sign of life of a conversation's agent. */
      onHeard: (conversationId: string, isWriting: boolean) => void;
      /** The first sign of a new message. */
      onReply: (conversationId: string) => void;
      /** A run ended without a word or an action, though the user waits for one. */
      onSilentEnd: (conversationId: string) => void;
      /** Each text and each new step of a run, and how it ended. */
      onRun: (conversationId: string, runId: string, news: RunNews) => void;
    },
  ) {}

  readonly onMessage = (event: AgentMessageEvent): void => {
    const { sessionKey: conversationId, runId, type } = event;
    if (!conversationId) {
      console.warn('[AppContext] Dropping message without sessionKey', type, runId);
      return;
    }
    // Another user's, or of a conversation that was deleted.
    if (!this.conversations.find(conversationId)) return;
    if (runId && this.isPast(runId, type)) return;

    if (runId) this.conversationOfRun.set(runId, conversationId);
    const text = filterExtensionReferences(event.content);
    this.write(conversationId, (messages) =>
      withAgentText(messages, event, text, this.clock.now()),
    );
    this.tell.onHeard(conversationId, type === 'progress');
    if (runId) {
      const end = type === 'progress' ? undefined : wasStopped(event) ? 'stopped' : type;
      this.tell.onRun(conversationId, runId, { end });
    }
    if (type === 'progress') {
      // One that had failed is tried again, and may fail again.
      if (runId) this.ended.delete(runId);
      return;
    }
    if (type === 'result' && !wasStopped(event) && this.isUnanswered(conversationId, runId)) {
      this.tell.onSilentEnd(conversationId);
    }
    if (runId) this.end(runId, type);
    this.transcripts.save(conversationId);
  };

  readonly onToolCall = (event: ToolCallEvent): void => {
    const { runId, sessionKey } = event;
    if (!runId || this.isPast(runId, 'progress')) return;
    const conversationId = sessionKey || this.conversationOfRun.get(runId);
    if (!conversationId || !this.conversations.find(conversationId)) return;
    this.conversationOfRun.set(runId, conversationId);
    const message = runMessage(this.transcripts.of(conversationId).value, runId);
    const begun = openCall(message, event);
    const description = describeToolCall(begun ?? event, message?.content ?? '');
    const failed = hasFailed(event.output);
    if (message?.toolCalls?.length === MAX_TOOL_CALLS) this.noteCap(runId);
    this.write(conversationId, (messages) =>
      withToolCall(messages, event, description, this.clock.now()),
    );
    // What the agent sets going goes on after a crash: the user has to find it here.
    this.transcripts.save(conversationId);
    this.tell.onHeard(conversationId, false);
    if (!begun || failed) {
      const { tool, timestamp } = begun ?? event;
      const call = { tool, timestamp, failed };
      this.tell.onRun(conversationId, runId, { action: { call, description } });
    }
  };

  /**
   * The user stopped a conversation: what its runs still had under way counts no more. The
   * returned function takes that back, for when stopping failed.
   */
  stop(conversationId: string): () => void {
    const runs = [...this.conversationOfRun]
      .filter(([, id]) => id === conversationId)
      .map(([runId]) => runId);
    for (const runId of runs) this.end(runId, 'stopped');
    return () => {
      for (const runId of runs) {
        if (this.ended.get(runId) !== 'stopped') continue;
        this.ended.delete(runId);
        this.conversationOfRun.set(runId, conversationId);
      }
    };
  }

  private write(
    conversationId: string,
    change: (messages: readonly ChatMessage[]) => readonly ChatMessage[],
  ) {
    const before = this.transcripts.of(conversationId).value.length;
    this.transcripts.change(conversationId, change);
    const added = this.transcripts.of(conversationId).value.length - before;
    if (added > 0) {
      this.conversations.countMessages(conversationId, added);
      this.tell.onReply(conversationId);
    } else this.conversations.markUnread(conversationId);
  }

  /** The user may have asked for something else since the run spoke. */
  private isUnanswered(conversationId: string, runId = ''): boolean {
    const { value } = this.transcripts.of(conversationId);
    return value.at(-1)?.type === 'user' && !runMessage(value, runId);
  }

  /**
   * A stopped run may still deliver its last word. A failed one may be tried again, say with another
   * model. One with a result has nothing more to say.
   */
  private isPast(runId: string, type: AgentMessageEvent['type']): boolean {
    const ended = this.ended.get(runId);
    if (ended === 'stopped') return type === 'progress';
    return ended === 'result' || (ended === 'error' && type === 'error');
  }

  private end(runId: string, how: 'result' | 'error' | 'stopped'): void {
    this.conversationOfRun.delete(runId);
    this.cappedRuns.delete(runId);
    this.ended.set(runId, how);
    this.clock.after(REMEMBER_ENDED_MS, () => this.ended.delete(runId));
  }

  private noteCap(runId: string): void {
    if (this.cappedRuns.has(runId)) return;
    this.cappedRuns.add(runId);
    console.log(`[AppContext] Tool call cap reached for runId ${runId}, trimming oldest entries`);
  }
}
