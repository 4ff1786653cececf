/*
 * Pins down which cell values count as empty, and what text of a row a search is compared with.
 */
import { expect, test } from 'vitest';
import { isEmptyCell, searchRows } from './cells';

test.each([
  [undefined, true],
  [null, true],
  ['', true],
  [' UNKNOWN ', true],
  ['unknown to me', false],
  [0, false],
  [false, false],
])('%j is empty: %s', (value, expected) => {
  expect(isEmptyCell(value)).toBe(expected);
});

test('a search looks into every cell, lists and records too, and takes blanks as they are', () => {
  const rows = [
    { id: '1', cells: { a: 'Ada Byron', b: 40 } },
    { id: '2', cells: { a: 'Byron', b: { City: 'Oslo' } } },
    { id: '3', cells: { a: null, b: ['x', true] } },
  ].map((row) => ({ ...row, entity_id: null }));
  const found = (text: string) => searchRows(rows, text).map(({ id }) => id);
  expect(found('BYRON')).toEqual(['1', '2']);
  // The blank before the word counts: it is found in "Ada Byron", but row 2's text begins with
  // "byron".
  expect(found(' byron')).toEqual(['1']);
  expect(found('city')).toEqual(['2']);
  expect(found('tru')).toEqual(['3']);
  expect(found('null')).toEqual([]);
  // A search of blanks alone hands back the very same array, not a copy.
  expect(searchRows(rows, '  ')).toBe(rows);
});
