import { millisecondsInDay } from 'date-fns/constants';
import type { DatasetSummary } from '../data/records';

/** The groups of the list by age, in their order. */
export const BUCKET_LABELS = [
  ['today', 'Today'],
  ['week', 'Last 7 days'],
  ['older', 'Older'],
] as const;

export function bucketOf({ updated_at }: Pick<DatasetSummary, 'updated_at'>) {
  const age = Date.now() - Date.parse(updated_at);
  if (age < millisecondsInDay) return 'today';
  return age < 7 * millisecondsInDay ? 'week' : 'older';
}
