/*
 * These tests pin down how records are put into words: descriptions, extra details, the choice of
 * identifier, labels, shortened ids, field dates and mail links. Activities go through
 * readTimeline first, so they have the shape that the code gets at run time.
 */
import { expect, test } from 'vitest';
import { readTimeline } from './records';
import {
  bestIdentifier,
  formatRelationshipLabel,
  getDescription,
  getExtraDataEntries,
  hrefOf,
  toDatetimeLocalValue,
  truncateId,
} from './words';

/**
 * The reader turns missing or null data into an empty object. Without that step getDescription
 * would throw when it takes subject and notes out of null.
 */
const activity = (activity_type: string, activity_data?: unknown) =>
  readTimeline({ activities: [{ id: '1', activity_type, activity_data }] }).activities[0]!;

test.each([
  ['phone_call', { subject: 'Budget', notes: 'Later' }, 'Phone call: Budget'],
  ['phone_call', { subject: '', notes: 'Later' }, 'Phone call — Later'],
  ['phone_call', { subject: 5 }, 'Phone call'],
  ['Deal_won', null, 'Deal won'],
  ['constructor', undefined, 'constructor'],
])('%s with %j reads "%s"', (type, data, expected) => {
  expect(getDescription(activity(type, data))).toBe(expected);
});

test('only what has no place of its own is an extra detail', () => {
  // Zero and false are kept, because only undefined, null and the empty string count as missing.
  const data = { notes: 'x', source_id: 'x', meeting_id: 'm', count: 0, won: false, gone: null };
  expect(getExtraDataEntries({ ...data, list: [1], empty: '' })).toEqual([
    { key: 'meeting id', value: 'm' },
    { key: 'count', value: '0' },
    { key: 'won', value: 'false' },
    { key: 'list', value: '[1]' },
  ]);
});

test('an account is reached by its main e-mail address first, by anything rather than nothing', () => {
  const identifiers = [
    { id: '1', identifier_type: 'slack', identifier_value: '@ada', is_primary: true },
    { id: '2', identifier_type: 'email', identifier_value: 'old@b.co', is_primary: false },
    { id: '3', identifier_type: 'email', identifier_value: 'ada@b.co', is_primary: true },
  ];
  // The ranks are 8 for the primary Slack name (place 4, doubled), 1 for the old address and 0 for
  // the primary one.
  expect(bestIdentifier(identifiers)?.id).toBe('3');
  expect(bestIdentifier(identifiers.slice(0, 1))?.id).toBe('1');
  expect(bestIdentifier([])).toBeUndefined();
});

test('relationships, ids and dates for fields', () => {
  expect(formatRelationshipLabel('works_at', true)).toBe('Works At');
  expect(formatRelationshipLabel('works_at', false)).toBe('Employee');
  expect(formatRelationshipLabel('part_of', false)).toBe('Part Of');
  expect(truncateId('123456789012')).toBe('123456789012');
  // Thirteen characters are the first length over the limit of twelve, and the result has nine.
  expect(truncateId('1234567890123')).toBe('1234…0123');
  // Months count from 0, so 2 is March. The date is made and written in local time, so the result
  // is the same in other time zones.
  expect(toDatetimeLocalValue(new Date(2026, 2, 6, 9, 5))).toBe('2026-03-06T09:05');
});

test('a mail address leads to a mail to nobody else', () => {
  // A bare question mark in a mailto link would begin its query, and bcc would then add a
  // recipient.
  const identifier_value = 'ada@b.example?bcc=eve%40c.example';
  const { searchParams, pathname } = new URL(
    hrefOf({ identifier_type: 'email', identifier_value })!,
  );
  expect([...searchParams]).toEqual([]);
  expect(pathname).toMatch(/^ada@b/);
});
