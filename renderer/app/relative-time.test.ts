/*
 * Checks the wording of ages against a clock that stands still, with each row giving an age in
 * seconds and the texts expected for it.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { dayAgo, timeAgo } from './relative-time';

/**
 * Noon keeps the expected dates right even where a daylight-saving change moves the time by an
 * hour.
 */
const now = new Date(2026, 2, 31, 12);
beforeAll(() => {
  vi.useFakeTimers({ now });
});

const MINUTES = 60;
const HOURS = 60 * MINUTES;
const DAYS = 24 * HOURS;

// The limits are exclusive: one second short of 30 days is still "29d ago", and 30 days give the
// date.
test.each([
  [-5 * HOURS, 'just now', 'just now', 'today'],
  [59, 'just now', 'just now', 'today'],
  [59 * MINUTES + 59, '59m ago', '59m ago', 'today'],
  [61 * MINUTES, '1h ago', '1h ago', 'today'],
  [1 * DAYS, '1d ago', '1d ago', 'yesterday'],
  [6 * DAYS, '6d ago', '6d ago', '6 days ago'],
  [7 * DAYS, '7d ago', new Date(2026, 2, 24).toLocaleDateString(), 'Mar 24'],
  [30 * DAYS - 1, '29d ago', new Date(2026, 2, 1).toLocaleDateString(), 'Mar 1'],
  [30 * DAYS, 'Mar 1', new Date(2026, 2, 1).toLocaleDateString(), 'Mar 1'],
])('%i seconds ago is %s, %s, %s', (seconds, ...expected) => {
  const date = new Date(now.getTime() - seconds * 1000).toISOString();
  expect([
    timeAgo(date),
    timeAgo(date, 7, (time) => time.toLocaleDateString()),
    dayAgo(date),
  ]).toEqual(expected);
});

test('what is no date', () => {
  expect([timeAgo(null), timeAgo('soon'), timeAgo(''), dayAgo('soon')]).toEqual([
    '',
    '',
    '',
    'soon',
  ]);
});
