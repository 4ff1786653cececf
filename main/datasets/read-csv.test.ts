/*
 * Puts readCsvStart through whole files: a case writes its content to disk, has it read back, and
 * compares columns, preview rows and row count, or the sentence of the refusal. The tables run
 * from cell layout over encodings to refusals, empty content and size. The cases share one folder
 * and one file name, so they must run one after another.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { newFolder } from '../../bridge/shared/folder-fixture';
import { readCsvStart } from './read-csv';

const folder = newFolder('csv');

function read(content: string | Uint8Array) {
  const file = join(folder, 'leads.csv');
  writeFileSync(file, content);
  return readCsvStart(file);
}

// Column names lose the blanks at their ends, while the cells '  ' and ' x ' keep theirs. An empty
// line, or a row of nothing but empty cells such as a lone comma, yields no row.
test.each<[string, string, string[], string[][]]>([
  [
    'a byte-order mark, then a quoted name',
    '\uFEFF" Name, full ",B\na,b',
    ['Name, full', 'B'],
    [['a', 'b']],
  ],
  [
    'quotes, commas and lines in a cell',
    'A,B\n"say ""hi"",\r\nyou",2\n',
    ['A', 'B'],
    [['say "hi",\nyou', '2']],
  ],
  [
    'inches',
    'Item,Of\n5" pipe,steel\n6" pipe,iron',
    ['Item', 'Of'],
    [
      ['5" pipe', 'steel'],
      ['6" pipe', 'iron'],
    ],
  ],
  [
    'a name that goes on behind its quotation marks',
    'A,B\n"Acme" Inc.,x',
    ['A', 'B'],
    [['Acme Inc.', 'x']],
  ],
  [
    'semicolons between columns',
    'sep=;\n"Name, full";City\nAda;1,5',
    ['Name, full', 'City'],
    [['Ada', '1,5']],
  ],
  [
    'tabs between columns',
    'Name\tCity\nAda\tRome; Paris',
    ['Name', 'City'],
    [['Ada', 'Rome; Paris']],
  ],
  [
    'quoted heads with tabs',
    '"Name"\t"City"\nAda\tRome, Via Appia, 2',
    ['Name', 'City'],
    [['Ada', 'Rome, Via Appia, 2']],
  ],
  [
    'blanks around quotation marks',
    'A,B\nAda, "Acme, Inc"\n"a\nb" ,x',
    ['A', 'B'],
    [
      ['Ada', 'Acme, Inc'],
      ['a\nb', 'x'],
    ],
  ],
  ['every kind of line break', 'A\r1\r\n2\n3', ['A'], [['1'], ['2'], ['3']]],
  ['empty lines, but not blanks', 'A,B\n\n,\n  \n x ,', ['A', 'B'], [['  '], [' x ', '']]],
])('reads %s', async (_what, content, columns, previewRows) => {
  // The heading is not counted, and the two numbers agree only because no case here has more than
  // five rows.
  expect(await read(content)).toEqual({ columns, previewRows, rowCount: previewRows.length });
});

// latin1 writes one byte for each of these characters, so '\x80' lands as byte 0x80, which is € in
// Windows-1252. swap16 turns the little-endian bytes, mark included, into big-endian ones.
test.each([
  ['Windows-1252', Buffer.from('N\xe4me,\x80\nJ\xfcrgen,\x84a\x93', 'latin1')],
  ['UTF-16', Buffer.from('\uFEFFNäme,€\nJürgen,„a“', 'utf16le')],
  ['UTF-16, the other way round', Buffer.from('\uFEFFNäme,€\nJürgen,„a“', 'utf16le').swap16()],
])('reads %s', async (_what, bytes) => {
  expect(await read(bytes)).toMatchObject({
    columns: ['Näme', '€'],
    previewRows: [['Jürgen', '„a“']],
  });
});

const utf8 = (text: string, ...more: number[]) =>
  Buffer.concat([Buffer.from(text), Buffer.from(more)]);

// A stray byte must not change how the rest is read: 0xfc 0x80 become ü€ while the UTF-8 umlauts
// before them stay.
test.each([
  ['a sign from Windows among umlauts', utf8('Größe in Köln ', 0xfc, 0x80), 'Größe in Köln ü€'],
  ['a sign from Windows behind a mark', utf8('\uFEFFGr', 0xf6), 'Grö'],
  ['signs that were lost before', utf8('M\ufffdller'), 'M\ufffdller'],
  ['one umlaut from Windows', Buffer.from('Müller', 'latin1'), 'Müller'],
  ['French from Windows', Buffer.from('Société Générale, où ça', 'latin1'), 'Société Générale'],
  ['plain text', utf8('Ada'), 'Ada'],
])('reads %s', async (_what, bytes, name) => {
  expect((await read(bytes))?.columns[0]).toBe(name);
});

test.each([
  ['an Excel file', Buffer.from('PK\x03\x04\x14\0\x06\0"', 'latin1')],
  ['UTF-16 without a mark', Buffer.from('Name,"City"\nAda,Rom', 'utf16le')],
])('refuses %s in a sentence', async (_what, bytes) => {
  await expect(read(bytes)).rejects.toThrow('This file is no CSV file');
});

test.each([
  ['A,B\nAda,"1\nBo,2\n', 'the row that begins in line 2'],
  ['A,B\n"two\nlines",\n\nAda,"1\nBo,"2"\n', 'the row that begins in line 5'],
  ['A,B\n1,2,\n1,2,3\n', 'The row that begins in line 3 has more cells'],
  ['Notes:\n"When exporting"\n\nFirst Name,Last Name\nAda,Lovelace', 'beside the LinkedIn sign'],
])('refuses %j', async (content, sentence) => {
  await expect(read(content)).rejects.toThrow(sentence);
});

test('refuses more columns than anybody could look through', async () => {
  // 1001 commas make 1002 cells, since the empty one behind the last comma counts too.
  await expect(read('A,'.repeat(1001))).rejects.toThrow('too many columns: 1002');
});

test.each(['', '""', '\n\n'])('%j holds nothing', async (content) => {
  expect(await read(content)).toBeNull();
});

test('counts a file of many pieces, whatever they cut through, and keeps its first rows', async () => {
  // Two-byte letters and a quoted CRLF in each row give a cut between pieces something to break: a
  // character, a line break or a cell.
  const rows = Array.from({ length: 120_000 }, (_, index) => `${index},"Zoë\r\nÅkesson"\r\n`);
  const start = await read(`Id,Name\r\n${rows.join('')}`);
  expect(start?.rowCount).toBe(120_000);
  expect(start?.previewRows).toHaveLength(5);
  expect(start?.previewRows[4]).toEqual(['4', 'Zoë\nÅkesson']);
});
