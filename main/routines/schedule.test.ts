/*
 * Pins down how a schedule becomes a cron expression, a phrase, a list label and a next run, how a
 * missed run is recognised, and how a typed sentence yields a schedule. The builders below keep
 * the tables short. Where the date matters, a fixed `now` is passed in, so the results don't hang
 * on the day of the test.
 */
import { describe, expect, test } from 'vitest';
import type { Routine, RoutineSchedule } from '../../bridge/routines';
import { describeSchedule, formatScheduleLabel } from '../../bridge/shared/schedule';
import { calculateNextRun, scheduleToCronExpr, wasMissedToday } from './schedule';
import { readSentence } from './sentence';

const daily = (time: string): RoutineSchedule => ({ type: 'daily', time });
/**
 * Days count from Sunday as 0, as in `Date.getDay()` and in cron.
 */
const weekly = (dayOfWeek: number, time: string): RoutineSchedule => ({
  type: 'weekly',
  dayOfWeek,
  time,
});
const every = (intervalMinutes: number): RoutineSchedule => ({ type: 'interval', intervalMinutes });

test.each<[RoutineSchedule, string, string]>([
  [daily('08:05'), '5 8 * * *', 'every day at 8:05am'],
  [daily('00:00'), '0 0 * * *', 'every day at 12am'],
  [daily('12:30'), '30 12 * * *', 'every day at 12:30pm'],
  [daily('9'), '0 8 * * *', 'on a regular schedule'],
  [{ type: 'daily' }, '0 8 * * *', 'on schedule'],
  [weekly(0, '17:45'), '45 17 * * 0', 'every Sunday at 5:45pm'],
  [{ type: 'weekly', time: '09:00' }, '0 9 * * *', 'on schedule'],
  [every(45), '*/45 * * * *', 'every 45 minutes'],
  [every(60), '0 */1 * * *', 'every 1 hour'],
  [every(90), '*/90 * * * *', 'every 1 hour'],
  [every(120), '0 */2 * * *', 'every 2 hours'],
  [{ type: 'interval', time: '09:30' }, '30 9 * * *', 'on schedule'],
])('%j is %s to the gateway and %s to people', (schedule, expression, phrase) => {
  expect([scheduleToCronExpr(schedule), describeSchedule(schedule)]).toEqual([expression, phrase]);
});

test.each<[RoutineSchedule, string]>([
  [daily('00:05'), 'Daily at 12:05 AM'],
  [weekly(1, '13:30'), 'Mondays at 1:30 PM'],
  [every(45), 'Every 45m'],
  [every(90), 'Every 1.5h'],
  [every(100), 'Every 1h 40m'],
  [{ type: 'daily' }, 'daily'],
])('%j is "%s" in a list', (schedule, label) => {
  expect(formatScheduleLabel(schedule)).toBe(label);
});

describe('on Friday, 6 March, at nine', () => {
  const now = new Date(2026, 2, 6, 9);

  // A time equal to `now` counts as past: 09:00 moves to Saturday, 09:01 stays today. Friday at
  // 08:00 is gone too, so it comes a week later.
  test.each<[RoutineSchedule, Date]>([
    [daily('09:00'), new Date(2026, 2, 7, 9)],
    [daily('09:01'), new Date(2026, 2, 6, 9, 1)],
    [weekly(5, '08:00'), new Date(2026, 2, 13, 8)],
    [weekly(0, '08:00'), new Date(2026, 2, 8, 8)],
    [every(45), new Date(2026, 2, 6, 9, 45)],
  ])('%j comes next at %s', (schedule, next) => {
    expect(calculateNextRun(schedule, now)).toEqual(next);
  });

  const lastWeek = new Date(2026, 1, 27);
  // Each row overrides part of a routine that was due at 08:00, an hour before `now`. Only a run
  // since midnight counts as today's.
  test.each<[string, boolean, Partial<Routine>]>([
    ['was due at eight', true, { lastRun: new Date(2026, 2, 5, 8) }],
    ['ran at eight', false, { lastRun: new Date(2026, 2, 6, 8) }],
    ['is due at ten', false, { schedule: daily('10:00') }],
    ['was made after eight', false, { createdAt: new Date(2026, 2, 6, 8, 30) }],
    ['was switched on after eight', false, { dueSince: new Date(2026, 2, 6, 8, 30) }],
    ['is switched off', false, { enabled: false }],
    ['was due on this weekday', true, { schedule: weekly(5, '08:00') }],
    ['is due on another weekday', false, { schedule: weekly(4, '08:00') }],
    ['runs at intervals', false, { schedule: every(60) }],
  ])('a routine that %s: missed is %s', (_which, isMissed, differences) => {
    // Without a `dueSince`, `createdAt` takes its place.
    const routine = { enabled: true, schedule: daily('08:00'), lastRun: null, createdAt: lastWeek };
    expect(wasMissedToday({ ...routine, ...differences } as Routine, now)).toBe(isMissed);
  });
});

// The prompt is what remains without the schedule and one leading command. A single filler word
// goes with the command, so "remind me to call" keeps its "to".
test.each([
  ['every day at 9am check my inbox', daily('09:00'), 'my inbox', 'My Inbox'],
  [
    'every day at 9 download the report',
    daily('09:00'),
    'download the report',
    'Download The Report',
  ],
  ['Everyday at 12am run it', daily('00:00'), 'it', 'It'],
  [
    'Every Friday at 5pm, send the summary',
    weekly(5, '17:00'),
    'send the summary',
    'Send The Summary',
  ],
  [
    'remind me to call the sales lead every monday at 8:30am',
    weekly(1, '08:30'),
    'to call the sales lead',
    'To Call The Sales',
  ],
  [
    'every 2 hours',
    every(120),
    'Check for anything that needs my attention.',
    'Check For Anything That',
  ],
])('"%s" is understood', (sentence, schedule, prompt, name) => {
  expect(readSentence(sentence)).toMatchObject({ schedule, prompt, name });
});

// Zero is no interval, days can't be counted, and a weekday needs an hour.
test.each(['every 0 minutes', 'every 2 days', 'every monday', 'check my inbox'])(
  '"%s" names no schedule',
  (sentence) => {
    expect(readSentence(sentence)).toBeUndefined();
  },
);
