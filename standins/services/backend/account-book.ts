import { randomUUID } from 'node:crypto';
import { DEMO_USER } from '../demo';
import { fields, text } from '../http';
import type { Store } from '../store';
import { demoAccounts } from './demo-accounts';

export interface Identifier {
  id: string;
  identifier_type: string;
  identifier_value: string;
  is_primary: boolean;
}

export interface Account {
  id: string;
  entity_type: string;
  display_name: string;
  first_name?: string;
  last_name?: string;
  confidence_state: string;
  identifiers: Identifier[];
  relationships: {
    relationship_type: string;
    source_entity_id: string;
    related_entity_id: string;
    related_entity_name: string;
  }[];
  attributes: Record<string, unknown>;
  first_seen_at: string;
  last_activity_at: string;
  source_type: string;
}

export interface Activity {
  id: string;
  entity_id: string;
  activity_type: string;
  activity_data: Record<string, unknown>;
  occurred_at: string;
  source_type: string;
  /** The sender's own key: a batch that comes twice is recorded once. */
  key: string;
}

export interface Book {
  accounts: Account[];
  activities: Activity[];
}

/** One user's accounts and what happened with them. */
export class AccountBook {
  private readonly name: string;
  private readonly book: Book;

  constructor(
    private readonly store: Store,
    userId: string,
  ) {
    this.name = `accounts-${userId}`;
    this.book = store.document<Book>(this.name, () =>
      userId === DEMO_USER.id ? demoAccounts() : { accounts: [], activities: [] },
    );
  }

  get(id: string): Account | undefined {
    return this.book.accounts.find((account) => account.id === id);
  }

  /** Newest activity first; archived accounts are left out. Type "custom" is every type of the user's own. */
  search(query: string, type: string): Account[] {
    const words = query.toLowerCase().split(/\s+/).filter(Boolean);
    return this.book.accounts
      .filter((account) => account.confidence_state !== 'suppressed')
      .filter(({ entity_type }) =>
        type === 'custom'
          ? !['person', 'company'].includes(entity_type)
          : !type || entity_type === type,
      )
      .filter((account) => {
        const content = [
          account.display_name,
          ...account.identifiers.map((one) => one.identifier_value),
          ...Object.values(account.attributes).map(String),
        ];
        return words.every((word) => content.some((value) => value.toLowerCase().includes(word)));
      })
      .sort((a, b) => b.last_activity_at.localeCompare(a.last_activity_at));
  }

  findBy(type: string, value: string): Account | undefined {
    const wanted = comparable(value);
    return this.book.accounts.find((account) =>
      account.identifiers.some(
        (one) => one.identifier_type === type && comparable(one.identifier_value) === wanted,
      ),
    );
  }

  add(about: Pick<Account, 'entity_type' | 'display_name' | 'attributes'>): Account {
    const now = new Date().toISOString();
    const account: Account = {
      id: randomUUID(),
      confidence_state: 'resolved',
      identifiers: [],
      relationships: [],
      first_seen_at: now,
      last_activity_at: now,
      source_type: 'manual',
      ...about,
    };
    this.book.accounts.push(account);
    this.changed();
    return account;
  }

  change(account: Account, changes: Partial<Account>): Account {
    Object.assign(account, changes);
    this.changed();
    return account;
  }

  identify(account: Account, type: string, value: string): Identifier {
    const known = account.identifiers.find(
      (one) =>
        one.identifier_type === type && comparable(one.identifier_value) === comparable(value),
    );
    if (known) return known;
    const identifier: Identifier = {
      id: randomUUID(),
      identifier_type: type,
      identifier_value: value,
      is_primary: account.identifiers.length === 0,
    };
    account.identifiers.push(identifier);
    // The account list shows these two from the attributes.
    if (type === 'email' || type === 'domain') account.attributes[type] ??= value;
    this.changed();
    return identifier;
  }

  activities(accountId: string): Activity[] {
    return this.book.activities
      .filter((activity) => activity.entity_id === accountId)
      .sort((a, b) => b.occurred_at.localeCompare(a.occurred_at));
  }

  record(event: Record<string, unknown>): 'accepted' | 'duplicate' | 'unmatched' {
    const key = `${text(event.source_system)}:${text(event.source_record_id)}`;
    if (this.book.activities.some((activity) => activity.key === key)) return 'duplicate';
    const account = this.accountOf(event);
    if (!account) return 'unmatched';
    const occurred = Date.parse(text(event.occurred_at));
    const occurred_at = new Date(Number.isNaN(occurred) ? Date.now() : occurred).toISOString();
    this.book.activities.push({
      id: randomUUID(),
      entity_id: account.id,
      activity_type: text(event.event_type) || 'other',
      activity_data: fields(event.payload),
      occurred_at,
      source_type: text(event.source_system),
      key,
    });
    if (occurred_at > account.last_activity_at) account.last_activity_at = occurred_at;
    this.changed();
    return 'accepted';
  }

  private accountOf(event: Record<string, unknown>): Account | undefined {
    if (text(event.entity_id)) return this.get(text(event.entity_id));
    const identifiers = Array.isArray(event.identifiers) ? event.identifiers.map(fields) : [];
    return identifiers
      .map(({ type, value }) => this.findBy(text(type), text(value)))
      .find((account) => account);
  }

  private changed() {
    this.store.changed(this.name);
  }
}

/** Addresses are the same whatever their case, scheme or last slash. */
function comparable(value: string): string {
  return value
    .trim()
    .toLowerCase()
    .replace(/^https?:\/\/(www\.)?/, '')
    .replace(/\/$/, '');
}
