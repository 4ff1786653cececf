/*
 * Checks bucketOf on both sides of its age limits, and with a time that cannot be parsed.
 */
import { expect, test, vi } from 'vitest';
import { bucketOf } from './buckets';

test.each([
  [-1, 'today'],
  [23.9, 'today'],
  [24, 'week'],
  [7 * 24 - 0.1, 'week'],
  [7 * 24, 'older'],
  [Number.NaN, 'older'],
])('what changed %d hours ago stands under "%s"', (hours, bucket) => {
  // Stops the clock, so that exactly 24 hours is still exactly 24 when bucketOf looks.
  vi.useFakeTimers();
  const time = Number.isNaN(hours) ? '' : new Date(Date.now() - hours * 3_600_000).toISOString();
  expect(bucketOf({ updated_at: time })).toBe(bucket);
  vi.useRealTimers();
});
