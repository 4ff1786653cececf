/*
 * Drives a Follower by hand with datasets of a single column, one row per value, under fake
 * timers. Each test calls follow or loaded in the order a real load would and then reads the
 * followed map, where a set means "still watched" and undefined means "given up" or "never
 * followed".
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Follower } from './follower';
import { readDataset } from './records';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

const dataset = (...values: unknown[]) =>
  readDataset({
    table: { name: 'Leads', status: 'completed' },
    columns: [{ id: 'mail' }],
    rows: values.map((mail, index) => ({ id: String(index), cells: { mail } })),
  });
const pending = (follower: Follower) => [...(follower.followed.value.get('leads') ?? [])];

test('a column is awaited until every cell was looked up, one that says "unknown" too', () => {
  const follower = new Follower();
  const listener = vi.fn();
  follower.followed.subscribe(listener);
  follower.follow('leads', 'mail');
  // This answer has no columns at all; a column that is missing still counts as awaited.
  follower.loaded('leads', readDataset({ table: {} }));
  follower.loaded('leads', dataset(null, undefined));
  follower.loaded('leads', dataset('a@b.example', ''));
  expect(pending(follower)).toEqual(['mail']);
  // The one call comes from follow. Loads that leave the awaited columns as they were publish
  // nothing, so the set stays the same object.
  expect(listener).toHaveBeenCalledTimes(1);
  follower.loaded('leads', dataset('a@b.example', 'Unknown'));
  expect(pending(follower)).toEqual([]);
  // An empty set is not undefined: nothing is missing, but the dataset is watched until its time
  // runs out.
  expect(follower.followed.value.get('leads')).toBeDefined();
  expect(listener).toHaveBeenCalledTimes(2);
});

test('it is given up three minutes after the last thing that came', () => {
  const follower = new Follower();
  follower.follow('leads', 'mail');
  follower.loaded('leads', dataset(null, null));
  vi.advanceTimersByTime(170_000);
  follower.loaded('leads', dataset('a@b.example', null));
  vi.advanceTimersByTime(170_000);
  // The same cells as before, so the wait isn't renewed. It was last renewed at 170 s and ends at
  // 170 + 180 = 350 s, which is 340 s plus the 10 s below.
  follower.loaded('leads', dataset('a@b.example', null));
  expect(pending(follower)).toEqual(['mail']);
  vi.advanceTimersByTime(10_000);
  expect(follower.followed.value.get('leads')).toBeUndefined();
});

test('what the agent adds to a finished dataset is awaited as well', () => {
  const follower = new Follower();
  const finished = dataset('a@b.example', null);
  follower.loaded('leads', finished);
  // The first load has nothing to be compared with, and the second brings nothing new, so neither
  // starts a watch.
  follower.loaded('leads', finished);
  expect(follower.followed.value.get('leads')).toBeUndefined();
  const size = { ...finished.columns[0]!, id: 'size' };
  follower.loaded('leads', { ...finished, columns: [...finished.columns, size] });
  // The gap in "mail" was there before and isn't awaited; "size" is new and has no cell in either
  // row.
  expect(pending(follower)).toEqual(['size']);
});
