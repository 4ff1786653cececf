import { isSameDay } from 'date-fns';
import type { Routine, RoutineRunResult } from '../../../bridge/routines';
import type { ActionHistoryEntry } from '../../chat';

const MAX_UPCOMING = 4;
const MAX_ACTIONS = 5;

/** The routines that run next, the first one first. */
export function upcoming(routines: readonly Routine[]): (Routine & { nextRun: Date })[] {
  return routines
    .flatMap((routine) => {
      const { enabled, nextRun } = routine;
      return enabled && nextRun ? [{ ...routine, nextRun }] : [];
    })
    .sort((a, b) => a.nextRun.getTime() - b.nextRun.getTime())
    .slice(0, MAX_UPCOMING);
}

/** What has been done on this day, by routines and otherwise. */
export function doneOn(
  day: Date,
  runs: readonly RoutineRunResult[],
  actions: readonly ActionHistoryEntry[],
) {
  return {
    runs: runs.filter(({ completedAt, startedAt }) => isSameDay(completedAt ?? startedAt, day)),
    actions: actions.filter(({ timestamp }) => isSameDay(timestamp, day)).slice(0, MAX_ACTIONS),
  };
}
