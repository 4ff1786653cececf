// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest';
import { readEvents } from './events';
import { event } from './events-fixture';
import { getMonthGrid, groupEventsByLocalDate } from './month';
import { proposeEvent, toRequest } from './new-event';
import {
  durationMinutes,
  formatElapsed,
  formatTime,
  getEventsForDay,
  localDateKey,
  stripHtml,
} from './times';
import { eventPosition, firstVisibleDay, getColumnCount, getWeekDays } from './week';

// Puts the zone back, so one case can't shift the dates of the next.
afterEach(() => void vi.unstubAllEnvs());

/**
 * One zone behind UTC, one at it and one ahead, as a date mistaken for an instant slips to a
 * different day depending on the side.
 */
const ZONES = ['America/New_York', 'UTC', 'Pacific/Auckland'];

test.each(ZONES)('in %s each event stands on its own days', (zone) => {
  vi.stubEnv('TZ', zone);
  // Proves that the stubbed zone is in force; otherwise all three runs could pass in the machine's
  // own zone. The offset is in minutes behind UTC, so Auckland at 13 hours ahead gives -780.
  expect(new Date(2025, 2, 7).getTimezoneOffset()).toBe(
    { 'America/New_York': 300, UTC: 0 }[zone] ?? -780,
  );
  const days = (row: Record<string, unknown>) => [...groupEventsByLocalDate([event(row)]).keys()];
  // The end date of an all-day event is exclusive: the 7th to the 8th fills the 7th alone.
  const whole = { all_day: true, start_time: '2025-03-07', end_time: '2025-03-08' };
  expect(days(whole)).toEqual(['2025-03-07']);
  // A midnight in UTC must still count as its written date. Taken as an instant it would be the
  // evening of the 6th in New York.
  expect(days({ ...whole, start_time: '2025-03-07T00:00:00Z' })).toEqual(['2025-03-07']);
  // Clocks change on one of these days in New York.
  expect(days({ ...whole, end_time: '2025-03-11' })).toEqual([
    '2025-03-07',
    '2025-03-08',
    '2025-03-09',
    '2025-03-10',
  ]);
  expect(getEventsForDay([event(whole)], new Date(2025, 2, 7))).toHaveLength(1);
  // Also for whoever has travelled since the first time was written.
  const hour = { 'America/New_York': '7', UTC: '12' }[zone] ?? '1';
  expect(formatTime('2025-03-07T12:00Z')).toMatch(new RegExp(`^${hour}:00`));
  // An end at exactly midnight doesn't touch the next day, while one an hour later, below, does.
  expect(days({ start_time: '2025-03-07T22:00', end_time: '2025-03-08T00:00' })).toEqual([
    '2025-03-07',
  ]);
  expect(days({ start_time: '2025-03-07T22:30', end_time: '2025-03-08T01:00' })).toEqual([
    '2025-03-07',
    '2025-03-08',
  ]);
});

test('what is cancelled or has no time is no event', () => {
  const good = { id: 1, start_time: '2025-03-07T10:00Z', end_time: '2025-03-07T11:00Z' };
  // Of a row without times, a cancelled one, a good one and null, only the good one is kept, and
  // its numeric id comes out as a string.
  const events = [{ id: 2 }, { ...good, status: 'cancelled' }, good, null];
  expect(readEvents({ events }).map(({ id }) => id)).toEqual(['1']);
});

test('months have five or six weeks from Monday', () => {
  // Gives the number of weeks, the first Monday and the last Sunday.
  const grid = (year: number, month: number) => {
    const weeks = getMonthGrid(new Date(year, month, 15));
    return [weeks.length, localDateKey(weeks[0]![0]!), localDateKey(weeks.at(-1)![6]!)];
  };
  // This February fills exactly four weeks, yet a fifth is added. March 2025 starts on a Saturday:
  // 5 days before it and its own 31 make 36, so it takes six.
  expect(grid(2027, 1)).toEqual([5, '2027-02-01', '2027-03-07']);
  expect(grid(2025, 2)).toEqual([6, '2025-02-24', '2025-04-06']);
  expect(grid(2025, 3)).toEqual([5, '2025-03-31', '2025-05-04']);
});

test('a week shows as many days as have room, around today', () => {
  // Each pair sits on both sides of a threshold; below 380 there is no room for columns at all.
  const widths = [379, 380, 549, 550, 699, 700];
  expect(widths.map(getColumnCount)).toEqual([0, 3, 3, 5, 5, 7]);
  const thursday = new Date(2025, 2, 6, 12);
  const sunday = new Date(2025, 2, 9, 12);
  const first = (cols: number, today: Date, week = today) =>
    getWeekDays(week)[firstVisibleDay(getWeekDays(week), cols, today)]!.getDate();
  // Today stands in the middle where it can: Thursday the 6th in three columns gives 5 to 7.
  // Sunday the 9th can't, as the week ends there, so 7 to 9 are shown.
  expect([first(3, thursday), first(5, thursday), first(3, sunday)]).toEqual([5, 4, 7]);
  // Today isn't in this week, so the columns begin on its Monday.
  expect(first(3, thursday, new Date(2025, 2, 12))).toBe(10);
});

// The numbers follow from 48 pixels an hour between 7:00 and 22:00: 9:00 lies at 2 × 48 = 96. What
// sticks out is cut off, and a block keeps at least 20 pixels, so one wholly after the end is put
// at 720 - 20 = 700.
test.each([
  ['09:00', '05T10:30', { top: 96, height: 72 }],
  ['06:00', '05T07:30', { top: 0, height: 24 }],
  ['06:00', '05T06:45', { top: 0, height: 20 }],
  ['21:00', '06T01:00', { top: 672, height: 48 }],
  ['22:30', '05T23:30', { top: 700, height: 20 }],
])('in the week, %s to %s stands within the grid', (start, end, position) => {
  const times = { start_time: `2025-03-05T${start}`, end_time: `2025-03-${end}` };
  expect(eventPosition(event(times))).toEqual(position);
});

test('a new event begins with the next full hour, also when that is tomorrow', () => {
  expect(proposeEvent(new Date(2025, 2, 5, 14, 20))).toMatchObject({
    date: '2025-03-05',
    start: '15:00',
    end: '15:30',
  });
  expect(proposeEvent(new Date(2025, 11, 31, 23, 1))).toMatchObject({
    date: '2026-01-01',
    start: '00:00',
  });
});

// Start and end share one date, which is why 23:00 to 00:30 counts as ending before it starts.
// Equal times are refused too.
test.each([
  [{ title: ' ' }, 'Title is required'],
  [{ date: '' }, 'Invalid date or time values'],
  [{ end: '10:00' }, 'End time must be after start time'],
  [{ start: '23:00', end: '00:30' }, 'End time must be after start time'],
])('a new event with %j is refused: %s', (change, problem) => {
  const wanted = { title: ' Lunch ', date: '2025-03-05', start: '10:00', end: '11:00' };
  const complete = { ...wanted, description: '  ' };
  expect(() => toRequest({ ...complete, ...change })).toThrow(problem);
  // The title is trimmed. The blank description must not come through as text, though toEqual
  // would accept a key that is undefined.
  expect(toRequest(complete)).toEqual({
    title: 'Lunch',
    start: new Date(2025, 2, 5, 10).toISOString(),
    end: new Date(2025, 2, 5, 11).toISOString(),
  });
});

test('lengths of time, and descriptions without their tags', () => {
  // Seconds in, minutes and seconds out; minutes run past 59 without turning into hours, so 6000
  // gives 100:00.
  expect([0, 75, 3599, 6000].map(formatElapsed)).toEqual(['00:00', '01:15', '59:59', '100:00']);
  // 29 and a half minutes round up to 30.
  expect(durationMinutes('2025-03-05T10:00:00Z', '2025-03-05T10:29:30Z')).toBe(30);
  expect(stripHtml('<p>Bring &amp; <b>share</b></p><ul><li>Plan</li></ul>')).toBe(
    'Bring & share\nPlan',
  );
});
