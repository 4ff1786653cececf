import { randomUUID } from 'node:crypto';
import type { AccountBook } from '../backend/account-book';
import { comparable } from '../backend/account-index';
import { accountIdOf } from '../backend/lead-accounts';
import { foundRows, type LeadTable, readCells } from '../backend/lead-tables';
import { cellNamed } from '../backend/made-up-leads';
import { learn, partsOf, splitNames } from './merge';
import { type Campaign, isAddress, primaryField, type Recipient } from './records';

interface Mapping {
  /** The column that holds each person's address or profile. */
  primaryColumn: string;
  /** The column of each merge field. */
  variables: Record<string, string>;
  maxPerCompany: number;
}

/** Takes a dataset's rows into a campaign. Who has no address or is in it already is left out. */
export function enrolRows(
  campaign: Campaign,
  table: LeadTable,
  accounts: AccountBook,
  { primaryColumn, variables, maxPerCompany }: Mapping,
) {
  const field = primaryField(campaign.channel);
  const known = new Set(campaign.recipients.map((one) => comparable(one[field] ?? '')));
  const companies = new Map<string, number>();
  for (const { company } of campaign.recipients) count(companies, company);
  const counts = { enrolled_count: 0, skipped_count: 0, company_skipped_count: 0 };

  for (const row of foundRows(table)) {
    const cells = new Map(
      readCells(table, row).ready.map(([{ name }, value]) => [name, String(value ?? '').trim()]),
    );
    const address = cells.get(primaryColumn) ?? '';
    const isKnown = isOwn(campaign, address) && known.has(comparable(address));
    if (!address || isKnown) {
      counts.skipped_count++;
      continue;
    }
    const values = Object.fromEntries(
      Object.entries(variables).map(([name, column]) => [name, cells.get(column) ?? '']),
    );
    const company = values.company || cells.get('Company');
    if ((companies.get(keyOf(company)) ?? 0) >= maxPerCompany) {
      counts.company_skipped_count++;
      continue;
    }
    count(companies, company);
    known.add(comparable(address));
    // Whoever reads the list should know who it is, also when no merge field asks for a name.
    const names = namesIn(Object.fromEntries(cells));
    const person = newRecipient({ [field]: address, company, ...names });
    if (values.name) person.name = values.name;
    learn(person, values);
    splitNames(person);
    person.account_id = accountIdOf(accounts, table, row);
    campaign.recipients.push(person);
    counts.enrolled_count++;
  }
  return counts;
}

/** Files have a column for the whole name, or one for each of its parts. */
function namesIn(cells: Record<string, string>) {
  const first_name = cellNamed(cells, /^((first|given)[ _-]?name|vorname)$/i) || undefined;
  const last_name =
    cellNamed(cells, /^((last|family)[ _-]?name|surname|nachname|familienname)$/i) || undefined;
  const name = cellNamed(cells, /^(full[ _-]?)?name$/i) || undefined;
  // Beside a first name, "Name" may well be the last one.
  const { first, last } = partsOf(name);
  const isLast = first_name && !last_name && name && !(first && last);
  return isLast ? { first_name, last_name: name } : { name, first_name, last_name };
}

export function newRecipient(about: Partial<Recipient>): Recipient {
  return {
    id: randomUUID(),
    metadata: {},
    status: 'enrolled',
    enrolled_at: new Date().toISOString(),
    ...about,
  };
}

/** Whether somebody in the campaign has this address already. */
export function isEnrolled(campaign: Campaign, address: string): boolean {
  const field = primaryField(campaign.channel);
  return (
    isOwn(campaign, address) &&
    campaign.recipients.some((one) => comparable(one[field] ?? '') === comparable(address))
  );
}

/** Two people of whom a dataset says "n/a" are still two people. */
const isOwn = ({ channel }: Campaign, address: string) =>
  channel === 'linkedin' || isAddress(address);

/** People without a company are of no company, not of the same one. */
function count(companies: Map<string, number>, company: string | undefined): void {
  const key = keyOf(company);
  if (key) companies.set(key, (companies.get(key) ?? 0) + 1);
}

const keyOf = (company = '') => company.trim().toLowerCase();
