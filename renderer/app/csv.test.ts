/*
 * Writes awkward cells with `toCsv` and reads them back with Papa's own parser, so quoting and the
 * formula guard are judged by what a reader gets.
 */
import Papa from 'papaparse';
import { expect, test } from 'vitest';
import { toCsv } from './csv';

test('what a table holds can be read back, and nothing in it is a formula', () => {
  const rows = [
    ['plain', 'a, b', 'say "hi"', 'two\nlines', '', null, 0, false, -5.5, ['x', 1]],
    [
      '=1+1',
      '=HYPERLINK("x")\n',
      '+49-30-1234',
      '+4971112345',
      '-2-3',
      '+1+A1',
      '-',
      '@x',
      '\tx',
      '\r=x',
      'a=1',
      undefined,
      { a: '"' },
    ],
  ];
  const text = toCsv(rows);
  // The number -5.5 comes back bare, while '-2-3' and '-' gain an apostrophe: the guard spares a
  // leading minus only where digits, with or without decimals, fill the whole cell.
  expect(Papa.parse(text).data).toEqual([
    ['plain', 'a, b', 'say "hi"', 'two\nlines', '', '', '0', 'false', '-5.5', '["x",1]'],
    [
      "'=1+1",
      '\'=HYPERLINK("x")\n',
      "'+49-30-1234",
      "'+4971112345",
      "'-2-3",
      "'+1+A1",
      "'-",
      "'@x",
      "'\tx",
      "'\r=x",
      'a=1',
      '',
      '{"a":"\\""}',
    ],
  ]);
  expect(toCsv([['|x'], ['=x']], { newline: '\n', formulaSigns: '=|' })).toBe('"\'|x"\n"\'=x"');
});
