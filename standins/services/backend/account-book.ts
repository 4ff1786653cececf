import { randomUUID } from 'node:crypto';
import { DEMO_USER } from '../demo';
import { fields, text } from '../http';
import type { Store } from '../store';
import { AccountIndex, comparable } from './account-index';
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
  /** Such as "manual", "linkedin_import", or "tindral" for a row of the lead table `source_id`. */
  source_type: string;
  source_id?: string;
}

export interface Activity {
  id: string;
  /** An account, or a lead table: what happened to that happened to every account out of it. */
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

/** What a new account begins with, beside its name. */
type NewAccount = Pick<Account, 'entity_type' | 'display_name'> & Partial<Account>;

/** What is known of someone who is brought in from elsewhere. */
export interface Contact extends NewAccount {
  addresses: { type: string; value: string }[];
}

/** Colleagues share these, so they tell nobody apart. */
const SHARED = ['domain', 'other'];

const indexes = new WeakMap<Book, AccountIndex>();

/** One user's accounts and what happened with them. */
export class AccountBook {
  private readonly name: string;
  private readonly book: Book;
  private readonly index: AccountIndex;

  constructor(
    private readonly store: Store,
    userId: string,
  ) {
    this.name = `accounts-${userId}`;
    this.book = store.document<Book>(this.name, () =>
      userId === DEMO_USER.id ? demoAccounts() : { accounts: [], activities: [] },
    );
    this.index = indexes.get(this.book) ?? new AccountIndex(this.book);
    indexes.set(this.book, this.index);
  }

  get(id: string): Account | undefined {
    return this.index.accounts.get(id);
  }

  /** Newest activity first; archived accounts are left out. Type "custom" is every type of the user's own. */
  search(query: string, type: string): Account[] {
    const words = query.toLowerCase().split(/\s+/).filter(Boolean);
    return this.book.accounts
      .filter((account) => isShown(account, type) && words.every((word) => holds(account, word)))
      .sort((a, b) => compare(b.last_activity_at, a.last_activity_at));
  }

  count(type: string): number {
    return this.book.accounts.filter((account) => isShown(account, type)).length;
  }

  findBy(type: string, value: string): Account | undefined {
    return this.index.ownerOf(type, value);
  }

  add(about: NewAccount): Account {
    const now = new Date().toISOString();
    const account: Account = {
      id: randomUUID(),
      confidence_state: 'resolved',
      identifiers: [],
      relationships: [],
      attributes: {},
      first_seen_at: now,
      last_activity_at: now,
      source_type: 'manual',
      ...about,
    };
    this.book.accounts.push(account);
    this.index.addAccount(account);
    this.changed();
    return account;
  }

  /**
   * Finds the person by any address of their own, or without one by name and company, or adds them.
   * What was known stays as it was.
   */
  bringIn({ addresses, ...about }: Contact): { account: Account; isNew: boolean } {
    const own = addresses.filter(({ type }) => !SHARED.includes(type));
    const known =
      own.length > 0
        ? own.map(({ type, value }) => this.findBy(type, value)).find((account) => account)
        : this.book.accounts.find(
            (account) =>
              account.display_name === about.display_name &&
              account.attributes.company === about.attributes?.company,
          );
    const account = known ?? this.add(about);
    for (const { type, value } of addresses) this.identify(account, type, value);
    if (known) this.change(known, { attributes: { ...about.attributes, ...known.attributes } });
    return { account, isNew: !known };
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
    this.index.addIdentifier(account, type, value);
    // The account list shows these two from the attributes.
    if (type === 'email' || type === 'domain') account.attributes[type] ??= value;
    this.changed();
    return identifier;
  }

  /** Takes an identifier away, and what depends on it: its copy for the list, and who is first. */
  forget(account: Account, identifierId: string): boolean {
    const gone = account.identifiers.find(({ id }) => id === identifierId);
    if (!gone) return false;
    const { identifier_type: type, identifier_value: value } = gone;
    account.identifiers = account.identifiers.filter((one) => one !== gone);
    const [first] = account.identifiers;
    if (gone.is_primary && first) first.is_primary = true;
    this.index.removeIdentifier(account, type, value);
    if (account.attributes[type] === value) {
      const next = account.identifiers.find((one) => one.identifier_type === type);
      if (next) account.attributes[type] = next.identifier_value;
      else delete account.attributes[type];
    }
    this.changed();
    return true;
  }

  /** Newest first. */
  activities({ id, source_id }: Account): Activity[] {
    return [id, source_id ?? '']
      .flatMap((about) => this.index.activities.get(about) ?? [])
      .sort((a, b) => compare(b.occurred_at, a.occurred_at));
  }

  record(event: Record<string, unknown>): 'accepted' | 'duplicate' | 'unmatched' {
    const key = `${text(event.source_system)}:${text(event.source_record_id)}`;
    if (this.index.keys.has(key)) return 'duplicate';
    const account = this.accountOf(event);
    const { data, table } = readPayload(fields(event.payload));
    const entity_id = account?.id ?? table;
    if (!entity_id) return 'unmatched';
    const occurred = Date.parse(text(event.occurred_at));
    const occurred_at = new Date(Number.isNaN(occurred) ? Date.now() : occurred).toISOString();
    const activity: Activity = {
      id: randomUUID(),
      entity_id,
      activity_type: text(event.event_type) || 'other',
      activity_data: data,
      occurred_at,
      source_type: text(event.source_system),
      key,
    };
    this.book.activities.push(activity);
    this.index.addActivity(activity);
    if (account && occurred_at > account.last_activity_at) account.last_activity_at = occurred_at;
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

/** An agent's event holds the whole record of its tool's call: a person reads what it was about. */
function readPayload(payload: Record<string, unknown>) {
  if (!payload.runId) return { data: payload };
  const [asked, got] = [fields(payload.input), fields(payload.output)];
  const subject = text(asked.query) || text(asked.column_name) || text(asked.message);
  return {
    data: subject ? { subject } : {},
    table: text(got.table_id) || text(asked.table_id) || undefined,
  };
}

function isShown({ confidence_state, entity_type }: Account, type: string): boolean {
  if (confidence_state === 'suppressed') return false;
  if (type === 'custom') return !['person', 'company'].includes(entity_type);
  return !type || entity_type === type;
}

function holds({ display_name, identifiers, attributes }: Account, word: string): boolean {
  return (
    display_name.toLowerCase().includes(word) ||
    identifiers.some((one) => one.identifier_value.toLowerCase().includes(word)) ||
    Object.values(attributes).some((value) => String(value).toLowerCase().includes(word))
  );
}

const compare = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0);
