/*
 * Checks the helpers behind the home page and the CSV import with plain values, without rendering
 * anything.
 */
import { expect, test } from 'vitest';
import { readRowCount, suggestIdentifierIdx } from '../import/fields';
import { readCount } from '../row-count-picker';
import { edit, remove, saveEdit, startCriteria } from './criteria';
import { entityNoun } from './entity-noun';

test('what is being typed is kept whatever is done next, and only what was meant is removed', () => {
  const texts = ({ list }: ReturnType<typeof startCriteria>) => list.map(({ text }) => text);
  const typing = (text: string) => {
    const criteria = edit(startCriteria(['a', 'b', 'c']), 1);
    return { ...criteria, edited: { id: 1, text } };
  };
  expect(texts(saveEdit(typing(' B ')))).toEqual(['a', 'B', 'c']);
  // The blank text drops "b". The second save finds nothing being edited and leaves the list as it
  // is.
  expect(texts(saveEdit(saveEdit(typing('  '))))).toEqual(['a', 'c']);
  // Two rows go: "b" because its field was left blank, and "c" because it has id 2.
  expect(texts(remove(typing(''), 2))).toEqual(['a']);
  const next = edit(typing('B'), 2);
  expect([texts(next), next.edited?.text]).toEqual([['a', 'B', 'c'], 'c']);
});

test.each([
  ['people', '', 1, 'leads'],
  ['companies', '', 1, 'companies'],
  ['custom', ' Podcast   Host ', 25, 'podcast hosts'],
  ['custom', 'Podcast Host', 1, 'podcast host'],
  ['custom', 'church', undefined, 'church'],
  ['custom', ' ', 5, 'results'],
] as const)('%s %j, %s of them: %s', (type, description, count, noun) => {
  expect(entityNoun(type, description, count)).toBe(noun);
});

test('counts are read from whatever is typed', () => {
  // A count above 500 becomes 500, and text without digits becomes 0.
  expect(['600', '1a2', '', 'x'].map(readCount)).toEqual([500, 12, 0, 0]);
  // Here 40 is the most. Empty text gives null rather than a number, which lets the rows field
  // stay empty while one types.
  expect(['0', '-3', '7.9', '999', ''].map((text) => readRowCount(text, 40))).toEqual([
    1,
    1,
    7,
    40,
    null,
  ]);
});

test.each([
  [['Name', ' Website ', 'URL'], 1],
  [['Name', 'Company URL'], 0],
])('of the columns %j number %i tells the rows apart', (columns, index) => {
  expect(suggestIdentifierIdx(columns)).toBe(index);
});
