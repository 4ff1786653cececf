/*
 * Checks the CSV text and the file name made for an export, from a dataset read the way the app
 * reads one.
 */
import { expect, test } from 'vitest';
import { readDataset } from '../data/records';
import { datasetToCsv, fileName } from './export-csv';

// Column b is listed first but has the higher display_order, so it must come second. The number -4
// stays bare, while texts starting with = or @ get an apostrophe.
test('a dataset as CSV: columns in their order, no formula left that would run', () => {
  const dataset = readDataset({
    table: {},
    columns: [
      { id: 'b', name: '=Sum', display_order: 2 },
      { id: 'a', name: 'Name', display_order: 1 },
    ],
    rows: [
      { id: '1', cells: { a: 'Ada, "the" first\nof all', b: -4 } },
      { id: '2', cells: { a: '@home', b: { city: 'Oslo' } } },
      { id: '3', cells: {} },
    ],
  });
  expect(datasetToCsv(dataset)).toBe(
    [`Name,"'=Sum"`, '"Ada, ""the"" first\nof all",-4', `"'@home","{""city"":""Oslo""}"`, ','].join(
      '\r\n',
    ),
  );
  expect(datasetToCsv({ ...dataset, rows: [] })).toBe(`Name,"'=Sum"\r\n`);
});

// A whole run of other characters becomes one underscore, as " (" does.
test.each([
  ['Q3 fintech leads (EU)', 'Q3_fintech_leads_EU_.csv'],
  ['Ärzte — Köln', '_rzte_K_ln.csv'],
  ['', 'dataset.csv'],
])('%j is saved as %s', (name, file) => {
  expect(fileName(name)).toBe(file);
});
