/*
 * Checks when a schedule opens and how messages spread over its days, with fixed times so that the
 * result doesn't depend on today.
 */
import { expect, test } from 'vitest';
import { DEFAULT_SCHEDULE, nextOpening, nextSlot } from './clock';
import { notStarted } from './run';

const time = (date: string) => Date.parse(date);

// Nine o'clock in New York is 14:00 UTC in winter and 13:00 UTC once summer time has begun, as in
// the last case.
test.each([
  ['within the hours: at once', '2026-03-04T15:30:20Z', '2026-03-04T15:30:20Z'],
  ['before them: when they begin', '2026-03-04T09:10:30Z', '2026-03-04T14:00:00Z'],
  ['at their end: the next morning', '2026-03-04T22:00:00Z', '2026-03-05T14:00:00Z'],
  // The clocks in New York change on that Sunday.
  ['on Friday evening: on Monday', '2026-03-06T23:00:00Z', '2026-03-09T13:00:00Z'],
])('%s', (_, from, expected) => {
  expect(nextOpening(DEFAULT_SCHEDULE, time(from))).toBe(time(expected));
});

test('no day has more messages than the limit, also when the limit changes', () => {
  const schedule = { ...DEFAULT_SCHEDULE, daily_limit: 4, timezone: 'UTC' };
  const days: string[] = [];
  let progress = notStarted();
  for (let index = 0; index < 14; index++) {
    // By now four messages are planned for Thursday and two for Friday. The lower limit makes
    // Friday full, so the next one moves to Monday.
    if (index === 6) schedule.daily_limit = 2;
    progress = { ...progress, ...nextSlot(schedule, progress, time('2026-03-05T08:00:00Z')) };
    // Keeps day and hour, as in "05T09".
    days.push(new Date(progress.planned).toISOString().slice(8, 13));
  }
  // Thursday and Friday, then Monday on.
  expect(days.map((day) => day.slice(0, 2))).toEqual([
    '05',
    '05',
    '05',
    '05',
    '06',
    '06',
    '09',
    '09',
    '10',
    '10',
    '11',
    '11',
    '12',
    '12',
  ]);
  expect(days.every((day) => Number(day.slice(3)) >= 9 && Number(day.slice(3)) < 17)).toBe(true);
});
