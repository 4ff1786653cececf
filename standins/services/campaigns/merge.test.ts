import { expect, test } from 'vitest';
import type { AccountBook } from '../backend/account-book';
import type { LeadTable } from '../backend/lead-tables';
import { enrolRows } from './enrolment';
import { valueFor } from './merge';
import type { Campaign } from './records';

test.each([
  [{ Familienname: 'van der Berg' }, { last_name: 'Familienname' }, '|van der Berg'],
  [{ Kontakt: 'van der Berg' }, { last_name: 'Kontakt' }, '|van der Berg'],
  [{ Nachname: 'Byron', Vorname: '' }, { first_name: 'Vorname', last_name: 'Nachname' }, '|Byron'],
  [{ Vorname: 'Ada', Name: 'van der Berg' }, { last_name: 'Name' }, 'Ada|van der Berg'],
  [{ Vorname: 'Jan', Name: 'Jan Janssen' }, { last_name: 'Name' }, 'Jan|Janssen'],
  [{ Name: 'Ada van der Berg' }, { last_name: 'Name' }, 'Ada|van der Berg'],
  [{ Name: 'Byron' }, { last_name: 'Name' }, 'Byron|Byron'],
  [{ Who: 'Ada Byron' }, { first_name: 'Who', last_name: 'Who' }, 'Ada|Byron'],
])('of the cells %j, with %j, a message says "%s"', (cells, variables, said) => {
  const columns = ['Email', ...Object.keys(cells)].map((name) => ({ id: name, name }));
  const row = { readyAt: 0, cells: { Email: 'ada@x.example', ...cells } };
  // Who stands in two rows gets one message.
  const rows = [row, row];
  const table = { type: 'people', columns, rows } as unknown as LeadTable;
  const campaign = { channel: 'email', recipients: [] as unknown } as Campaign;
  const mapping = { primaryColumn: 'Email', variables, maxPerCompany: 2 };
  enrolRows(campaign, table, {} as AccountBook, mapping);
  const [person, ...others] = campaign.recipients;
  expect(others).toEqual([]);
  const names = ['first_name', 'last_name'].map((name) => valueFor(person!, name, ''));
  expect(names.join('|')).toBe(said);
});
