/*
 * Checks the calendar helpers against fixed dates: how names become titles, which entries a period
 * holds and in what order, when a conversation gets an entry of its own, how the grid and the
 * steps between periods come out, and how durations read. Dates are built from local parts with
 * months counted from 0, so a 2 means March.
 */
import { expect, test } from 'vitest';
import type { Work } from '../../chat';
import {
  durationOf,
  entriesOf,
  getMonthDates,
  getTasksForView,
  move,
  type TaskEntry,
  titleOf,
} from './calendar-entries';

/**
 * A finished entry whose id is its name; the other fields are filler.
 */
const entry = (name: string, startedAt: Date, endedAt?: Date): TaskEntry => ({
  id: name,
  conversationId: 'one',
  name,
  status: 'completed',
  currentAction: '',
  activities: [],
  startedAt,
  endedAt,
});

// The last row falls back to the title of its type because three commas and a colon make four
// marks, one more than a name may have.
test.each<[Parameters<typeof titleOf>[0], string]>([
  [{ request: 'Please find leads in Oslo', name: 'x', type: 'task' }, 'Find leads in Oslo'],
  [{ name: 'Send 5 mails', type: 'campaign' }, 'Send 5 mails'],
  [{ name: 'Okta admin review', type: 'research' }, 'Research task'],
  [{ name: 'browser task', type: 'task' }, 'Task'],
  [{ name: 'ada@b.co asked', type: 'routine' }, 'Scheduled routine'],
  [{ name: 'One, two, three, four: go', type: 'campaign' }, 'Outreach campaign'],
])('%j is titled "%s"', (work, title) => {
  expect(titleOf(work)).toBe(title);
});

test('days, weeks and months begin with the newest', () => {
  const entries = [
    entry('Sunday', new Date(2026, 2, 1, 9)),
    entry('Saturday', new Date(2026, 2, 7, 23)),
    entry('Next week', new Date(2026, 2, 8, 0)),
    entry('Before', new Date(2026, 1, 28, 12)),
    entry('No day', new Date(Number.NaN)),
    entry('Sunday, later', new Date(2026, 2, 1, 10)),
  ];
  const shown = (...[view, date, search = '']: [TaskView, Date, string?]) =>
    getTasksForView(entries, view, date, search).map(({ name }) => name);
  type TaskView = Parameters<typeof getTasksForView>[1];
  expect(shown('day', new Date(2026, 2, 1))).toEqual(['Sunday, later', 'Sunday']);
  // The week runs from Sunday 1 to Saturday 7 March, so midnight on the 8th is already outside.
  expect(shown('week', new Date(2026, 2, 4))).toEqual(['Saturday', 'Sunday, later', 'Sunday']);
  expect(shown('month', new Date(2026, 2, 31), 'SUN')).toEqual(['Sunday, later', 'Sunday']);
  // A blank search hides nothing: the four entries in March remain, without the one from February
  // and the one with an invalid date.
  expect(shown('month', new Date(2026, 2, 31), '  ')).toHaveLength(4);
});

test('a conversation stands beside the work in it unless both say the same', () => {
  const talk = (id: string, createdAt: Date) => ({
    id,
    name: id,
    createdAt: createdAt.toISOString(),
    updatedAt: createdAt.toISOString(),
    messageCount: 2,
    hasUnread: false,
  });
  const work: Work = {
    ...entry('leads', new Date(2026, 2, 3, 9)),
    name: 'Same day',
    conversationId: 'same day',
    requestId: 'm1',
    type: 'research',
    updatedAt: new Date(2026, 2, 3, 9),
  };
  const talks = [talk('same day', new Date(2026, 2, 3, 8)), talk('other', new Date(2026, 2, 3, 8))];
  const ids = (all: Work[]) => entriesOf(all, talks, new Set()).map(({ id }) => id);
  // Conversation, day and name agree, apart from capitals, so only the work is kept. The next two
  // checks break the name and then the day, and the talk comes back.
  expect(ids([work])).toEqual(['leads', 'other']);
  expect(ids([{ ...work, name: 'Other matters' }])).toEqual(['leads', 'same day', 'other']);
  const later = { ...work, startedAt: new Date(2026, 2, 4, 9) };
  expect(ids([later])).toEqual(['leads', 'same day', 'other']);
});

test('a month is shown in whole weeks, and the next one follows even a 31st', () => {
  // February 2026 begins on a Sunday and fills four weeks exactly. August begins on a Saturday, so
  // six days before it and its own 31 spread over six weeks.
  expect(getMonthDates(new Date(2026, 1, 10))).toHaveLength(28);
  expect(getMonthDates(new Date(2026, 7, 10))).toHaveLength(42);
  expect(move(new Date(2026, 0, 31), 'month', 1)).toEqual(new Date(2026, 1, 28));
});

test.each([
  [0, 'Just now'],
  [12, '12m'],
  [65, '1h 5m'],
])('%i minutes are "%s"', (minutes, text) => {
  const now = new Date(2026, 2, 1, 12);
  const start = new Date(now.getTime() - minutes * 60_000);
  expect(durationOf(entry('x', start), now)).toBe(text);
});
