import type { Done } from '../../bridge/results';
import {
  byHand,
  conversationOf,
  isByHand,
  type Routine,
  type RoutineRunResult,
} from '../../bridge/routines';
import { FAILURES } from '../../bridge/shared/failures';
import { makeRoom } from '../agent/make-room';
import type { SafeSend } from '../shell/channels';
import type { GatewayJobs } from './gateway-jobs';
import { buildContextualPrompt } from './prompt';
import type { Output } from './routine-output';
import type { RoutineStore } from './routine-store';

const MAX_HISTORY = 100;
/** A report that doesn't name its run is about one that was heard of so recently. */
const SAME_RUN_MS = 60_000;

interface RunsDeps {
  store: RoutineStore;
  jobs: Pick<GatewayJobs, 'syncRoutineToGateway'>;
  send: SafeSend;
  isConnected(): boolean;
  newRunId(): string;
  /** Has the agent work in a conversation; resolves once it has taken that on. */
  askAgent(conversationId: string, prompt: string, runId: string): Promise<Done>;
  /** Brings the user what a run by the clock had to say, or why it could not. */
  deliver(output: Output): void;
}

interface Run {
  result: RoutineRunResult;
  /** When the routine had run before: so it stands again if this run fails. */
  lastRun: Date | null;
  /** Whether the agent tells how it goes under the run's own id. */
  isHeard: boolean;
  heardAt: number;
}

/** The runs of routines, by the clock or by hand, from their start to the history. */
export class RoutineRuns {
  /** Those that are over too: the gateway reports most runs more than once. */
  private readonly runs = new Map<string, Run>();
  private history: RoutineRunResult[] = [];

  constructor(private readonly deps: RunsDeps) {}

  getRunHistory(limit = 20): RoutineRunResult[] {
    return this.history.slice(0, limit);
  }

  /** Runs a routine now. What the agent has to say appears in the routine's conversation. */
  async runRoutine(routineId: string): Promise<RoutineRunResult> {
    const { store, isConnected, newRunId, askAgent } = this.deps;
    const routine = store.get(routineId);
    if (!routine) throw new Error(`Routine not found: ${routineId}`);
    console.log(`[Cron] Running routine: ${routine.name} (run #${routine.runCount + 1})`);
    const runId = byHand(newRunId());
    this.deps.send('cron:conversation', { id: conversationOf(routineId), name: routine.name });
    const result = this.begin(routine, runId);
    const prompt = buildContextualPrompt(routine, 'MANUAL_RUN');
    const taken: Done = isConnected()
      ? await askAgent(conversationOf(routineId), prompt, runId)
      : { success: false, error: FAILURES.gatewayAway };
    if (!taken.success) {
      this.end(runId, taken.error, true);
      return { ...result, completedAt: new Date(), error: taken.error };
    }
    this.record(routineId, result.startedAt, 1);
    return { ...result, success: true };
  }

  /** Notes a run that the gateway has begun by itself, unless it is known. */
  start(routine: Routine, runId = this.deps.newRunId()): void {
    if (this.runs.has(runId)) return;
    const { startedAt } = this.begin(routine, runId);
    this.record(routine.id, startedAt, 1);
  }

  /** The agent is at a run, if it is one of a routine. */
  hear(runId: string): void {
    const run = this.runs.get(runId);
    if (run) run.isHeard = true;
  }

  /**
   * The run by the clock that a report is about. Reports of one run need not name it, nor all by the same
   * id: what isn't known is about the latest, or else about a new one.
   */
  runOf({ id }: Routine, named?: string): string {
    if (named && this.runs.has(named)) return named;
    const latest = [...this.runs].findLast(
      ([runId, { result }]) => result.routineId === id && !isByHand(runId),
    );
    if (latest) {
      const [runId, { result, heardAt }] = latest;
      if (!result.completedAt || Date.now() - heardAt < SAME_RUN_MS) return runId;
    }
    return named ?? this.deps.newRunId();
  }

  /**
   * Puts a run that is over into the history, and tells the user. What is heard of it again is an echo,
   * unless the agent has succeeded after all.
   */
  end(runId: string, text: string, isError = false): void {
    const run = this.runs.get(runId);
    if (!run || (run.result.completedAt && (run.result.success || isError))) return;
    const { error: _, ...begun } = run.result;
    const result = {
      ...begun,
      completedAt: new Date(),
      success: !isError,
      ...(isError && { error: text }),
    };
    this.runs.set(runId, { ...run, result, isHeard: true, heardAt: Date.now() });
    const earlier = this.history.filter((entry) => entry !== run.result);
    this.history = [result, ...earlier].slice(0, MAX_HISTORY);
    if (!isByHand(runId)) {
      const { routineId, startedAt } = result;
      const lastRun = this.deps.store.get(routineId)?.lastRun;
      if (isError) this.takeBack(run);
      else if (run.result.completedAt)
        this.record(routineId, lastRun && lastRun > startedAt ? lastRun : startedAt, 1);
    }
    const routine = this.deps.store.get(result.routineId);
    if (!routine) return;
    this.deps.send('cron:routine-complete', { routine, result });
    // A run by hand is a run of the routine's conversation, and is told there as it goes.
    if (!isByHand(runId))
      this.deps.deliver({ routine, runId: `heartbeat-${runId}`, text, isError });
  }

  /**
   * The gateway has ended, and with it whatever it was at. It runs one routine at a time, so those told
   * of since still waited. What else was begun may long be over under another id.
   */
  endAll(): void {
    let isAtOne = false;
    for (const [runId, run] of [...this.runs]) {
      if (run.isHeard) {
        isAtOne ||= !isByHand(runId) && !run.result.completedAt;
        this.end(runId, FAILURES.agentInterrupted, true);
      } else {
        if (isAtOne) this.takeBack(run);
        this.runs.delete(runId);
      }
    }
  }

  /** Another user's runs are nobody's business. */
  forget(): void {
    this.runs.clear();
    this.history = [];
  }

  private begin(routine: Routine, runId: string): RoutineRunResult {
    const { id: routineId, name: routineName, lastRun } = routine;
    const result = { routineId, routineName, startedAt: new Date(), success: false };
    makeRoom(this.runs);
    const isHeard = isByHand(runId);
    this.runs.set(runId, { result, lastRun, isHeard, heardAt: Date.now() });
    this.deps.send('cron:routine-start', { routine, result });
    return result;
  }

  /** Leaves the routine as missed as if the run had not begun. */
  private takeBack({ result: { routineId, startedAt }, lastRun: before }: Run): void {
    const lastRun = this.deps.store.get(routineId)?.lastRun ?? null;
    const isLast = lastRun?.getTime() === startedAt.getTime();
    this.record(routineId, isLast ? before : lastRun, -1);
  }

  /** Counts a run, or takes that back. The next one may have to be introduced in other words. */
  private record(id: string, lastRun: Date | null, count: 1 | -1): void {
    const { store, jobs } = this.deps;
    const before = store.get(id);
    const after = before && store.change(id, { lastRun, runCount: before.runCount + count });
    if (after && buildContextualPrompt(after) !== buildContextualPrompt(before))
      void jobs.syncRoutineToGateway(id);
  }
}
