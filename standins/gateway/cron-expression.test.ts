/*
 * Runs expressions through parseCron and isDue together at fixed instants, mostly on a Berlin
 * clock, so that parsing, time zones and clock changes are checked as one.
 */
import { expect, test } from 'vitest';
import { isDue, parseCron } from './cron-expression';

// Friday, 6 March 2026, 08:30 in UTC, 09:30 in Berlin
const time = new Date('2026-03-06T08:30:00Z');

test.each([
  ['30 9 * * *', true],
  ['30 8 * * *', false],
  ['*/15 9-17 * * mon-fri', true],
  ['*/15 9-17 * * sat,sun', false],
  ['30 9 6 * 1', true], // either day will do
  ['30 9 */2 * 1', false], // every second day, and a Monday
  ['30 9 * 4 *', false],
])('%s', (expression, due) => {
  expect(isDue(parseCron(expression), time, 'Europe/Berlin')).toBe(due);
});

// Berlin's clock jumps at 01:00 UTC on both days. In March 01:59 is followed by 03:00, so isDue
// walks the skipped minutes and finds 02:30; in October 02:30 shows twice, and the second is
// dropped because the clock showed the same an hour before.
test.each([
  ['forward past a set time: it comes right after', '30 2 * * *', '2026-03-29', ['01:00']],
  ['forward: every other time as always', '0 3 * * *', '2026-03-29', ['01:00']],
  ['back: a set time comes once', '30 2 * * *', '2026-10-25', ['00:30']],
  ['back: what comes every hour goes on', '30 * * * *', '2026-10-25', ['00:30', '01:30', '02:30']],
])('the clock is put %s', (_, expression, day, expected) => {
  const cron = parseCron(expression);
  const midnight = Date.parse(`${day}T00:00Z`);
  // Three hours from midnight UTC, enough to include the minutes on both sides of the change.
  const minutes = Array.from({ length: 180 }, (_, index) => new Date(midnight + index * 60_000));
  const due = minutes.filter((minute) => isDue(cron, minute, 'Europe/Berlin'));
  expect(due.map((minute) => minute.toISOString().slice(11, 16))).toEqual(expected);
});

test('Sunday has two numbers', () => {
  const sunday = new Date('2026-03-08T00:00:00Z');
  expect(['0 0 * * 0', '0 0 * * 7'].map((text) => isDue(parseCron(text), sunday, 'UTC'))).toEqual([
    true,
    true,
  ]);
});

test.each(['* * * *', '60 * * * *', '5-1 * * * *', '*/0 * * * *', 'x * * * *', '1,,2 * * * *'])(
  'refuses %s',
  (text) => {
    // A substring shared by the field-count and field errors.
    expect(() => parseCron(text)).toThrow('cron');
  },
);
