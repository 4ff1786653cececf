/*
 * Turns the raw times and counts of a task into what the tracker shows, with the current time
 * passed in by the caller.
 */
import type { Work } from '../../core';

const STALE_THRESHOLD = 30_000;

/** How a running task looks from outside. */
export function stateOf({ updatedAt, currentAction }: Work, now: number) {
  // Silence outweighs a known action, and exactly 30 seconds is not yet stale.
  if (now - updatedAt.getTime() > STALE_THRESHOLD) return 'stale';
  return currentAction ? 'active' : 'thinking';
}

export function percentOf({ progress }: Pick<Work, 'progress'>): number | undefined {
  // A total of 0 gives undefined instead of a division by zero; 3 of 12 gives 25.
  return progress && progress.total > 0 ? (progress.current / progress.total) * 100 : undefined;
}

/** "42s", "3m 5s". */
export function elapsed(ms: number): string {
  // A start later than `now` counts as 0 seconds; 185,000 ms gives "3m 5s".
  const seconds = Math.max(0, Math.floor(ms / 1_000));
  return seconds < 60 ? `${seconds}s` : `${Math.floor(seconds / 60)}m ${seconds % 60}s`;
}
