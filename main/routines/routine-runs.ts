import type { Done } from '../../bridge/results';
import { conversationOf, type Routine, type RoutineRunResult } from '../../bridge/routines';
import { makeRoom } from '../agent/make-room';
import type { SafeSend } from '../shell/channels';
import type { GatewayJobs } from './gateway-jobs';
import { buildContextualPrompt } from './prompt';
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
}

interface Run {
  result: RoutineRunResult;
  isByHand: boolean;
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
    const runId = newRunId();
    this.deps.send('cron:conversation', { id: conversationOf(routineId), name: routine.name });
    const result = this.begin(routine, runId, true);
    const prompt = buildContextualPrompt(routine, 'MANUAL_RUN');
    const taken: Done = isConnected()
      ? await askAgent(conversationOf(routineId), prompt, runId)
      : { success: false, error: 'Gateway not connected' };
    if (!taken.success) {
      this.end(runId, taken.error);
      return { ...result, completedAt: new Date(), error: taken.error };
    }
    this.record(routineId);
    return { ...result, success: true };
  }

  /** Notes a run that the gateway has begun by itself, unless it is known. */
  start(routine: Routine, runId = this.deps.newRunId()): void {
    if (this.runs.has(runId)) return;
    this.begin(this.record(routine.id) ?? routine, runId, false);
  }

  /** The run by the clock that a report without a run's id is about; a new id when it is about none known. */
  latestRunOf({ id }: Routine): string {
    const latest = [...this.runs].findLast(
      ([, { result, isByHand }]) => result.routineId === id && !isByHand,
    );
    if (!latest) return this.deps.newRunId();
    const [runId, { result, heardAt }] = latest;
    const isSame = !result.completedAt || Date.now() - heardAt < SAME_RUN_MS;
    return isSame ? runId : this.deps.newRunId();
  }

  /** Whether the user started the run, whose words then are in its conversation already. */
  isByHand(runId: string): boolean {
    return this.runs.get(runId)?.isByHand === true;
  }

  /** Puts a run that is over into the history. Answers nothing when it is there already. */
  end(runId: string, error?: string): RoutineRunResult | undefined {
    const run = this.runs.get(runId);
    if (!run || run.result.completedAt) return undefined;
    const success = error === undefined;
    const result = { ...run.result, completedAt: new Date(), success, ...(!success && { error }) };
    this.runs.set(runId, { ...run, result, heardAt: Date.now() });
    this.history = [result, ...this.history].slice(0, MAX_HISTORY);
    const routine = this.deps.store.get(result.routineId);
    if (routine) this.deps.send('cron:routine-complete', { routine, result });
    return result;
  }

  /** The gateway has ended, and with it whatever it was at. */
  endAll(): void {
    for (const runId of [...this.runs.keys()])
      this.end(runId, 'The agent ended before it had finished');
  }

  /** Another user's runs are nobody's business. */
  forget(): void {
    this.runs.clear();
    this.history = [];
  }

  private begin(routine: Routine, runId: string, isByHand: boolean): RoutineRunResult {
    const { id: routineId, name: routineName } = routine;
    const result = { routineId, routineName, startedAt: new Date(), success: false };
    makeRoom(this.runs);
    this.runs.set(runId, { result, isByHand, heardAt: Date.now() });
    this.deps.send('cron:routine-start', { routine, result });
    return result;
  }

  /** Counts a run. The next one may have to be introduced in other words. */
  private record(id: string): Routine | undefined {
    const { store, jobs } = this.deps;
    const before = store.get(id);
    const after =
      before && store.change(id, { lastRun: new Date(), runCount: before.runCount + 1 });
    if (after && buildContextualPrompt(after) !== buildContextualPrompt(before))
      void jobs.syncRoutineToGateway(id);
    return after;
  }
}
