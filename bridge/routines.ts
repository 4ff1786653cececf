import { listener, request, sig, signal } from './define';
import type { Done, Outcome } from './results';

/** When a routine runs, in the local time of this computer. */
export interface RoutineSchedule {
  type: 'daily' | 'weekly' | 'interval';
  /** Hour and minute as "8:05" or "08:05", for daily and weekly schedules. */
  time?: string;
  /** 0 = Sunday to 6 = Saturday, for weekly schedules. */
  dayOfWeek?: number;
  intervalMinutes?: number;
}

/** Something that the agent does on a schedule. */
export interface Routine {
  id: string;
  name: string;
  description: string;
  prompt: string;
  schedule: RoutineSchedule;
  enabled: boolean;
  lastRun: Date | null;
  /** Null while the routine is switched off. */
  nextRun: Date | null;
  createdAt: Date;
  /** Since when it is due as it stands: it was switched on or moved later than it was made. */
  dueSince?: Date;
  /** Made from a skill that brings its own schedule: only `enabled` can be changed. */
  isBuiltIn: boolean;
  /** What it does was said for it alone: it stays so when its skill changes. */
  hasOwnPrompt?: boolean;
  runCount: number;
  /** The skill it runs. Such a routine goes with `syncSkillUnsave`, not with `delete`. */
  skillId?: string;
  gatewayJobId?: string;
}

/** One run. While it lasts there is no `completedAt`, and `success` says nothing yet. */
export interface RoutineRunResult {
  routineId: string;
  routineName: string;
  startedAt: Date;
  completedAt?: Date;
  success: boolean;
  error?: string;
}

export interface CronStatus {
  running: boolean;
  routineCount: number;
  enabledCount: number;
  nextRoutine: { name: string; time: Date } | null;
}

export interface NewRoutine {
  name: string;
  description?: string;
  prompt: string;
  schedule: RoutineSchedule;
  enabled?: boolean;
  skillId?: string;
}

/** Schedule fields that are not given keep their values. */
export type RoutineUpdates = Partial<
  Pick<Routine, 'name' | 'description' | 'prompt' | 'enabled'> & {
    schedule: Partial<RoutineSchedule>;
  }
>;

interface RoutineRun {
  routine: Routine;
  result: RoutineRunResult;
}

/**
 * The conversation that a routine speaks in: the UUID at the end of the routine's id. It comes into
 * being with the first run.
 */
export function conversationOf(routineId: string): string {
  return routineId.slice(-36);
}

const BY_HAND = '-by-hand';

/** Marks a run by hand, which stands in the routine's conversation among the answers to the user. */
export const byHand = (runId: string) => runId + BY_HAND;

export const isByHand = (runId: string) => runId.endsWith(BY_HAND);

export const cron = {
  list: request('cron:list', sig<() => Routine[]>()),
  get: request('cron:get', sig<(id: string) => Routine | undefined>()),
  getStatus: request('cron:status', sig<() => CronStatus>()),
  /** "Every day at 9 check my inbox". */
  createFromNL: request(
    'cron:create-from-nl',
    sig<(input: string) => Outcome<{ routine: Routine }>>(),
  ),
  create: request('cron:create', sig<(config: NewRoutine) => Outcome<{ routine: Routine }>>()),
  update: request(
    'cron:update',
    sig<(id: string, updates: RoutineUpdates) => Outcome<{ routine: Routine }>>(),
  ),
  setEnabled: request(
    'cron:set-enabled',
    sig<(id: string, enabled: boolean) => Outcome<{ routine: Routine }>>(),
  ),
  /** A skill came to "My Skills": if it brings a schedule, it gets its routine. */
  syncSkillSave: request(
    'cron:sync-skill-save',
    sig<(skillId: string) => Outcome<{ routine?: Routine }>>(),
  ),
  /** The skill shall run on no schedule any more. */
  syncSkillUnsave: request('cron:sync-skill-unsave', sig<(skillId: string) => Done>()),
  delete: request('cron:delete', sig<(id: string) => Done>()),
  /** Answers as soon as the agent has taken the work on; `onRoutineComplete` tells how it ended. */
  runNow: request('cron:run-now', sig<(id: string) => Outcome<{ result: RoutineRunResult }>>()),
  /** Finished runs since the application started, newest first; 20 unless told otherwise. */
  getHistory: request('cron:history', sig<(limit?: number) => RoutineRunResult[]>()),
  start: request('cron:start', sig<() => Outcome<{ status: CronStatus }>>()),
  stop: request('cron:stop', sig<() => Done>()),
  onStarted: signal('cron:started'),
  onStopped: signal('cron:stopped'),
  onRoutineStart: listener('cron:routine-start', sig<(run: RoutineRun) => void>()),
  onRoutineComplete: listener('cron:routine-complete', sig<(run: RoutineRun) => void>()),
  onRoutineCreated: listener('cron:routine-created', sig<(routine: Routine) => void>()),
  onRoutineUpdated: listener('cron:routine-updated', sig<(routine: Routine) => void>()),
  onRoutineDeleted: listener('cron:routine-deleted', sig<(routine: { id: string }) => void>()),
  onMissedRoutines: listener(
    'cron:missed-routines',
    sig<(missed: { routines: Routine[] }) => void>(),
  ),
  /** A routine is about to speak: where its conversation doesn't exist yet, it begins now. */
  onConversation: listener(
    'cron:conversation',
    sig<(conversation: { id: string; name: string }) => void>(),
  ),
  /** The user chose a notification: show what the routine had to say. */
  onShowConversation: listener(
    'cron:show-conversation',
    sig<(conversation: { id: string }) => void>(),
  ),
};
