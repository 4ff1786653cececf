/*
 * Follows names from a dataset's cells to what a message says. Each case goes through `enrolRows`,
 * which stores the names and splits them, and then through `valueFor`, which reads them back, so a
 * change to either side shows up here.
 */
import { expect, test } from 'vitest';
import type { AccountBook } from '../backend/account-book';
import type { LeadTable } from '../backend/lead-tables';
import { enrolRows } from './enrolment';
import { valueFor } from './merge';
import type { Campaign } from './records';

/**
 * Both fields read one column with the whole name. For "Byron" both come out as "Byron", and
 * `valueFor` then leaves the first one blank.
 */
const BOTH = { first_name: 'Name', last_name: 'Name' };

// A case has the cells, the column of each merge field, and the first and last name with a bar
// between them. In "Weber, Dr. Anna" one word stands before the comma, so it is the last name;
// what follows loses its title and gives "Anna".
test.each<[Record<string, string>, Record<string, string>, string]>([
  [{ Familienname: 'van der Berg' }, { last_name: 'Familienname' }, '|van der Berg'],
  [{ Kontakt: 'van der Berg' }, { last_name: 'Kontakt' }, '|van der Berg'],
  [{ Nachname: 'Byron', Vorname: '' }, { first_name: 'Vorname', last_name: 'Nachname' }, '|Byron'],
  [{ Vorname: 'Ada', Name: 'van der Berg' }, { last_name: 'Name' }, 'Ada|van der Berg'],
  [
    { Vorname: 'Ana', Apellidos: 'García Márquez' },
    { first_name: 'Vorname', last_name: 'Apellidos' },
    'Ana|García Márquez',
  ],
  [{ Vorname: 'Jan', Name: 'Jan Janssen' }, { last_name: 'Name' }, 'Jan|Janssen'],
  [{ Name: 'Ada van der Berg' }, { last_name: 'Name' }, 'Ada|van der Berg'],
  [
    { Vorname: 'Robert', Name: 'Bob Miller' },
    { first_name: 'Vorname', last_name: 'Name' },
    'Robert|Miller',
  ],
  [{ Name: 'Byron' }, { last_name: 'Name' }, '|Byron'],
  [{ Name: 'Byron' }, BOTH, '|Byron'],
  [{ Name: 'Maya' }, { first_name: 'Name' }, 'Maya|'],
  [{ Name: 'Prof. Dr. h.c. Anna Weber' }, BOTH, 'Anna|Weber'],
  [{ Name: 'Ms Weber' }, BOTH, '|Weber'],
  [{ Name: 'Weber, Dr. Anna' }, BOTH, 'Anna|Weber'],
  [{ Name: 'Anna Weber, PhD' }, BOTH, 'Anna|Weber'],
  [{ Name: 'Anna Weber, CFO' }, BOTH, 'Anna|Weber'],
  [{ Name: 'van der Berg' }, BOTH, '|van der Berg'],
  [{ Name: 'De la Cruz' }, BOTH, '|De la Cruz'],
  [{ Name: 'J. R. Smith Jr.' }, BOTH, 'J.|R. Smith'],
  [
    { Vorname: 'Dr. Mary Ann', Nachname: 'Smith' },
    { first_name: 'Vorname', last_name: 'Nachname' },
    'Mary Ann|Smith',
  ],
  [
    { Vorname: 'Md.', Nachname: 'Rahman' },
    { first_name: 'Vorname', last_name: 'Nachname' },
    'Md.|Rahman',
  ],
  [
    { Vorname: 'Dr.', Nachname: 'Anna Weber' },
    { first_name: 'Vorname', last_name: 'Nachname' },
    'Anna|Anna Weber',
  ],
  [
    { Vorname: 'Dr.', Nachname: 'Weber', Name: 'Acme' },
    { first_name: 'Vorname', last_name: 'Nachname' },
    'Dr.|Weber',
  ],
  [{ Name: 'Acme', Who: 'Ada Byron' }, { first_name: 'Who', last_name: 'Who' }, 'Ada|Byron'],
  [{ Who: 'Ada Byron' }, { first_name: 'Who', last_name: 'Who' }, 'Ada|Byron'],
])('of the cells %j, with %j, a message says "%s"', (cells, variables, said) => {
  const columns = ['Email', ...Object.keys(cells)].map((name) => ({ id: name, name }));
  const row = { readyAt: 0, cells: { Email: 'ada@x.example', ...cells } };
  // Who stands in two rows gets one message.
  const rows = [row, row];
  const table = { type: 'people', columns, rows } as unknown as LeadTable;
  const campaign = { channel: 'email', recipients: [] as unknown } as Campaign;
  // No case has a company, so the limit holds nobody back, and the second row can only be left out
  // for its address.
  const mapping = { primaryColumn: 'Email', variables, maxPerCompany: 2 };
  enrolRows(campaign, table, {} as AccountBook, mapping);
  const [person, ...others] = campaign.recipients;
  expect(others).toEqual([]);
  // Neither field uses the sender's name, so it is blank.
  const names = ['first_name', 'last_name'].map((name) => valueFor(person!, name, ''));
  expect(names.join('|')).toBe(said);
});
