/*
 * Ties the rows of lead tables to the user's accounts and network connections. All of it rests on
 * one identifying cell, a LinkedIn profile for people and a domain otherwise, and a row without
 * that cell is passed over. Accounts are made or completed after a search; reading a table then
 * looks up the same identifier again to name the account and the connection of a row.
 */
import type { NetworkConnection } from '../../../bridge/accounts';
import { isAddress } from '../campaigns/records';
import type { AccountBook } from './account-book';
import { comparable } from './account-index';
import { type LeadRow, type LeadTable, readCells } from './lead-tables';
import { cellNamed } from './made-up-leads';

/** What tells a lead from all others: a person's profile, a company's domain. */
function addressOf(table: LeadTable, row: LeadRow) {
  // Cells still being looked up are left out, so a row may have no identifier now and gain one
  // later.
  const cells = Object.fromEntries(
    readCells(table, row).ready.map(([{ name }, value]) => [name, value]),
  );
  const isPerson = table.type === 'people';
  return {
    cells,
    type: isPerson ? 'linkedin_url' : 'domain',
    value: cellNamed(cells, isPerson ? /linkedin/i : /website|domain|^url$/i),
  };
}

/** Makes an account of every lead that a search has found and that isn't one yet. */
export function bringInLeads(accounts: AccountBook, table: LeadTable): void {
  // Tables without criteria, such as imported files, make no accounts, and neither do custom ones.
  if (table.type === 'custom' || table.criteria.length === 0) return;
  // This takes in rows whose readyAt is still ahead, so their accounts exist before the rows show.
  for (const row of table.rows) {
    const { cells, type, value } = addressOf(table, row);
    if (!value) continue;
    const { Name, Title, Company, Industry, Location, Email } = cells;
    const email = table.type === 'people' && isAddress(String(Email)) ? String(Email) : '';
    const owner = email ? accounts.findBy('email', email) : undefined;
    // The identifier wins over the e-mail, and a new account is made only when neither is known.
    const account =
      accounts.findBy(type, value) ??
      owner ??
      accounts.add({
        entity_type: table.type === 'people' ? 'person' : 'company',
        display_name: String(Name),
        attributes: { title: Title, company: Company, industry: Industry, city: Location },
        source_type: 'tindral',
        source_id: table.id,
      });
    // This also runs for an account that was found by its e-mail, which thereby gains the profile;
    // later searches then find it directly.
    accounts.identify(account, type, type === 'domain' ? comparable(value) : value);
    // An e-mail that already has an owner stays with that account.
    if (email && !owner) accounts.identify(account, 'email', email);
  }
}

/** The account that a row is, if there is one. */
export function accountIdOf(accounts: AccountBook, table: LeadTable, row: LeadRow) {
  const { type, value } = addressOf(table, row);
  return value ? accounts.findBy(type, value)?.id : undefined;
}

/** Whom the user knows among the leads, by row. */
export function knownLeads(known: NetworkConnection[], table: LeadTable, rows: LeadRow[]) {
  const byProfile = new Map(known.map((one) => [comparable(one.linkedin_url), one]));
  // Whatever landed under the empty key is dropped, so that it can't be taken for a lead's
  // connection.
  byProfile.delete('');
  const found: Record<string, NetworkConnection[]> = {};
  for (const row of rows) {
    const { type, value } = addressOf(table, row);
    // Rows identified by a domain never match, as connections are keyed by profile.
    const connection = type === 'linkedin_url' && byProfile.get(comparable(value));
    if (connection) found[row.id] = [connection];
  }
  return found;
}
