import type { DatasetSummary } from '../data/records';

const DAY_MS = 86_400_000;

/** The groups of the list by age, in their order. */
export const BUCKET_LABELS = [
  ['today', 'Today'],
  ['week', 'Last 7 days'],
  ['older', 'Older'],
] as const;

export function bucketOf({ updated_at }: Pick<DatasetSummary, 'updated_at'>) {
  const age = Date.now() - Date.parse(updated_at);
  if (age < DAY_MS) return 'today';
  return age < 7 * DAY_MS ? 'week' : 'older';
}
