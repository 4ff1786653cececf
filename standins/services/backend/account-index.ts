/*
 * Keeps lookups over a book: accounts by id, activities by account, the activity keys it has seen
 * and who holds which identifier. The constructor fills them through the same add methods that
 * serve later additions. Identifiers are matched by their type together with the form that
 * comparable gives their value.
 */
import type { Account, Activity, Book } from './account-book';

/** Finds what a book holds without reading it through. Whoever changes the book changes this too. */
export class AccountIndex {
  readonly accounts = new Map<string, Account>();
  readonly activities = new Map<string, Activity[]>();
  readonly keys = new Set<string>();
  private readonly owners = new Map<string, Account>();

  constructor(book: Book) {
    for (const account of book.accounts) this.addAccount(account);
    for (const activity of book.activities) this.addActivity(activity);
  }

  addAccount(account: Account) {
    this.accounts.set(account.id, account);
    for (const one of account.identifiers) {
      this.addIdentifier(account, one.identifier_type, one.identifier_value);
    }
  }

  addActivity(activity: Activity) {
    this.keys.add(activity.key);
    const others = this.activities.get(activity.entity_id);
    if (others) others.push(activity);
    else this.activities.set(activity.entity_id, [activity]);
  }

  ownerOf(type: string, value: string): Account | undefined {
    return this.owners.get(nameOf(type, value));
  }

  addIdentifier(account: Account, type: string, value: string) {
    const name = nameOf(type, value);
    // The first holder stays the owner: a second account with the same identifier doesn't take it
    // over.
    if (!this.owners.has(name)) this.owners.set(name, account);
  }

  removeIdentifier(account: Account, type: string, value: string) {
    const name = nameOf(type, value);
    // An account that lists the identifier without owning it must not release it for the real
    // owner.
    if (this.owners.get(name) === account) this.owners.delete(name);
  }
}

const nameOf = (type: string, value: string) => `${type}:${comparable(value)}`;

/** Addresses are the same whatever their case, scheme or last slash. */
export function comparable(value: string): string {
  // Trimming and lower case come first, because the patterns match only lower-case text at the
  // very ends: " ACME/ " becomes "acme".
  return value
    .trim()
    .toLowerCase()
    .replace(/^https?:\/\/(www\.)?/, '')
    .replace(/\/$/, '');
}
