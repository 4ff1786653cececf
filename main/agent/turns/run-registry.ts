import { isUuid } from '../../../bridge/shared/uuid';
import { makeRoom } from '../make-room';

const TASK_RUN_IDLE_MS = 600_000;
/** The same for a run that may have ended while nobody could hear it. */
const DOUBTED_RUN_IDLE_MS = 60_000;
const TASK_RUN_SWEEP_MS = 30_000;
const PENDING_SEND_TTL_MS = 60_000;

/** Whether a session of the gateway is one of our conversations, and not its own "main". */
export const isConversationId = isUuid;

interface Run {
  conversationId: string;
  lastSeenAt: number;
  /** The user wants it stopped, which the gateway may be slow to hear. */
  isUnwanted?: boolean;
}

/**
 * Which agent run belongs to which conversation, and so which conversations are busy. A message on
 * its way to a run counts as well. `onChange` hears the busy conversations after every change.
 */
export class RunRegistry {
  onChange: ((runningTaskIds: string[]) => void) | undefined;
  /** Hears of each conversation whose run was given up, since it was not heard of for long. */
  onExpired: ((conversationId: string) => void) | undefined;
  private readonly runs = new Map<string, Run>();
  /** The conversations of runs that failed: each may be tried again. */
  private readonly failed = new Map<string, string>();
  private readonly stopped = new Set<string>();
  private readonly pendingSends = new Map<string, number>();
  private sweep: NodeJS.Timeout | undefined;

  addPendingSend(conversationId: string): void {
    this.pendingSends.set(conversationId, Date.now());
    this.announce();
  }

  clearPendingSend(conversationId: string): void {
    if (this.pendingSends.delete(conversationId)) this.announce();
  }

  /** Binds a run before its first event can arrive. */
  bind(runId: string, conversationId: string): void {
    if (this.runs.has(runId)) return;
    this.runs.set(runId, { conversationId, lastSeenAt: Date.now() });
    this.pendingSends.delete(conversationId);
    this.announce();
  }

  /** The conversation of a bound run, which thereby counts as alive. */
  conversationOf(runId: string): string | undefined {
    const run = this.runs.get(runId);
    if (run) run.lastSeenAt = Date.now();
    return run?.conversationId;
  }

  /**
   * The conversation that a run belongs to: for one we did not start that which its session names.
   * Routines and pipelines run in the agent's own session, which is none.
   */
  find(runId: string, sessionKey: string | undefined): string | undefined {
    return (
      this.conversationOf(runId) ??
      this.failed.get(runId) ??
      (isConversationId(sessionKey) ? sessionKey : undefined)
    );
  }

  /** The same for a message, by which the run counts as at work. */
  resolve(runId: string, sessionKey: string | undefined): string | undefined {
    const conversationId = this.find(runId, sessionKey);
    if (conversationId) this.bind(runId, conversationId);
    return conversationId;
  }

  /** Whether the user has stopped a run: it has no more to say than its last word. */
  wasStopped(runId: string): boolean {
    return this.stopped.has(runId);
  }

  /** A run has failed, but the gateway may try it again by itself. */
  releaseFailed(runId: string): void {
    const run = this.runs.get(runId);
    makeRoom(this.failed);
    if (run) this.failed.set(runId, run.conversationId);
    this.release(runId);
  }

  release(runId: string): void {
    this.releaseWhere((id) => id === runId);
  }

  /** The user wants a conversation stopped. */
  markUnwanted(conversationId: string): void {
    for (const run of this.runs.values())
      if (run.conversationId === conversationId) run.isUnwanted = true;
  }

  /** The user has stopped a conversation. */
  releaseConversation(conversationId: string): void {
    for (const [runId, run] of this.runs) {
      if (run.conversationId !== conversationId) continue;
      makeRoom(this.stopped);
      this.stopped.add(runId);
    }
    this.releaseWhere((_id, run) => run.conversationId === conversationId);
  }

  /** Every run that the gateway has at work. */
  gatewayRuns(): (Run & { runId: string })[] {
    return [...this.runs]
      .filter(([runId]) => !runId.startsWith('router-'))
      .map(([runId, run]) => ({ runId, ...run }));
  }

  /** The connection to the gateway was away: what doesn't speak up soon has ended meanwhile. */
  doubtRuns(): void {
    const latest = Date.now() - TASK_RUN_IDLE_MS + DOUBTED_RUN_IDLE_MS;
    for (const run of this.runs.values()) run.lastSeenAt = Math.min(run.lastSeenAt, latest);
  }

  isBusy(conversationId: string): boolean {
    return this.runningTaskIds().includes(conversationId);
  }

  runningTaskIds(): string[] {
    const bound = [...this.runs.values()].map(({ conversationId }) => conversationId);
    return [...new Set([...bound, ...this.pendingSends.keys()])];
  }

  /** From now on, what was not heard of for long stops counting as busy. */
  startSweep(): void {
    clearInterval(this.sweep);
    this.sweep = setInterval(() => this.expire(), TASK_RUN_SWEEP_MS).unref();
  }

  private expire(): void {
    const now = Date.now();
    const before = this.runs.size + this.pendingSends.size;
    for (const [conversationId, addedAt] of this.pendingSends) {
      if (now - addedAt > PENDING_SEND_TTL_MS) this.pendingSends.delete(conversationId);
    }
    for (const [runId, { conversationId, lastSeenAt }] of this.runs) {
      if (now - lastSeenAt <= TASK_RUN_IDLE_MS) continue;
      this.runs.delete(runId);
      this.onExpired?.(conversationId);
    }
    if (this.runs.size + this.pendingSends.size === before) return;
    console.log('[TaskRuns] Expired idle runs; runningTasks recomputed');
    this.announce();
  }

  private releaseWhere(ends: (runId: string, run: Run) => boolean): void {
    const ending = [...this.runs].filter(([runId, run]) => ends(runId, run));
    for (const [runId] of ending) this.runs.delete(runId);
    if (ending.length > 0) this.announce();
  }

  private announce(): void {
    this.onChange?.(this.runningTaskIds());
  }
}

/** The whole main process shares this one. */
export const runRegistry = new RunRegistry();
