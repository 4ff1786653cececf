import type { AgentMessageEvent, ToolCallEvent } from '../../../bridge/agent';
import type { Conversations } from './conversations';
import { filterExtensionReferences } from './messages/agent-text';
import {
  isKnownCall,
  MAX_TOOL_CALLS,
  runMessage,
  wasStopped,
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
  private readonly taskOfRun = new Map<string, string>();
  private readonly cappedRuns = new Set<string>();

  constructor(
    private readonly conversations: Conversations,
    private readonly transcripts: Transcripts,
    private readonly clock: Clock,
    private readonly tell: {
      /** Every sign of life of a conversation's agent. */
      onHeard: (taskId: string, isWriting: boolean) => void;
      /** The first sign of a new message. */
      onReply: (taskId: string) => void;
      /** A run ended without a word or an action, though the user waits for one. */
      onSilentEnd: (taskId: string) => void;
      /** Each text and each new step of a run, and how it ended. */
      onRun: (taskId: string, runId: string, news: RunNews) => void;
    },
  ) {}

  readonly onMessage = (event: AgentMessageEvent): void => {
    const { sessionKey, runId, type } = event;
    if (!sessionKey) {
      console.warn('[AppContext] Dropping message without sessionKey', type, runId);
      return;
    }
    // Another user's, or of a conversation that was deleted.
    if (!this.conversations.find(sessionKey)) return;
    if (runId && this.isPast(runId, type)) return;

    if (runId) this.taskOfRun.set(runId, sessionKey);
    const text = filterExtensionReferences(event.content);
    this.write(sessionKey, (messages) => withAgentText(messages, event, text, this.clock.now()));
    this.tell.onHeard(sessionKey, type === 'progress');
    if (runId) {
      const end = type === 'progress' ? undefined : wasStopped(event) ? 'stopped' : type;
      this.tell.onRun(sessionKey, runId, { end });
    }
    if (type === 'progress') {
      // One that had failed is tried again, and may fail again.
      if (runId) this.ended.delete(runId);
      return;
    }
    if (type === 'result' && !wasStopped(event) && this.isUnanswered(sessionKey, runId)) {
      this.tell.onSilentEnd(sessionKey);
    }
    if (runId) this.end(runId, type);
    this.transcripts.save(sessionKey);
  };

  readonly onToolCall = (event: ToolCallEvent): void => {
    const { runId, sessionKey } = event;
    if (!runId || this.isPast(runId, 'progress')) return;
    const taskId = sessionKey || this.taskOfRun.get(runId);
    if (!taskId || !this.conversations.find(taskId)) return;
    this.taskOfRun.set(runId, taskId);
    const before = this.transcripts.of(taskId).value;
    const message = runMessage(before, runId);
    const description = describeToolCall(event, message?.content ?? '');
    const isNew = !isKnownCall(before, event);
    if (message?.toolCalls?.length === MAX_TOOL_CALLS) this.noteCap(runId);
    this.write(taskId, (messages) => withToolCall(messages, event, description, this.clock.now()));
    this.tell.onHeard(taskId, false);
    if (isNew) this.tell.onRun(taskId, runId, { action: { tool: event.tool, description } });
  };

  /**
   * The user stopped a conversation: what its runs still had under way counts no more. The
   * returned function takes that back, for when stopping failed.
   */
  stop(taskId: string): () => void {
    const runs = [...this.taskOfRun].filter(([, id]) => id === taskId).map(([runId]) => runId);
    for (const runId of runs) this.end(runId, 'stopped');
    return () => {
      for (const runId of runs) {
        if (this.ended.get(runId) !== 'stopped') continue;
        this.ended.delete(runId);
        this.taskOfRun.set(runId, taskId);
      }
    };
  }

  private write(
    taskId: string,
    change: (messages: readonly ChatMessage[]) => readonly ChatMessage[],
  ) {
    const before = this.transcripts.of(taskId).value.length;
    this.transcripts.change(taskId, change);
    const added = this.transcripts.of(taskId).value.length - before;
    if (added > 0) {
      this.conversations.countMessages(taskId, added);
      this.tell.onReply(taskId);
    } else this.conversations.markUnread(taskId);
  }

  /** The user may have asked for something else since the run spoke. */
  private isUnanswered(taskId: string, runId = ''): boolean {
    const { value } = this.transcripts.of(taskId);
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
    this.taskOfRun.delete(runId);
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
