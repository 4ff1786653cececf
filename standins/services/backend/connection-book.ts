/*
 * Keeps a user's network as one document in the store and turns its people into contacts for the
 * account book. A change goes to the document held in memory first, and store.changed is then
 * called with the document's name. Imports recognise people by a key made from their profile
 * address, so a repeated import updates them instead of adding them again.
 */
import { randomUUID } from 'node:crypto';
import type { NetworkConnection } from '../../../bridge/accounts';
import { daysBefore } from '../days';
import { DEMO_USER } from '../demo';
import type { Store } from '../store';
import type { Contact } from './account-book';
import { demoConnections } from './demo-connections';

interface Network {
  connections: NetworkConnection[];
  last_imported_at: string | null;
}

/** One user's LinkedIn connections, newest first. */
export class ConnectionBook {
  private readonly name: string;
  private readonly network: Network;

  constructor(
    private readonly store: Store,
    userId: string,
  ) {
    this.name = `user-network-${userId}`;
    // The callback supplies the starting content: the demo user begins with made-up people and an
    // import 12 days ago, others with an empty list.
    this.network = store.document<Network>(this.name, () =>
      userId === DEMO_USER.id
        ? { connections: demoConnections(), last_imported_at: daysBefore(12) }
        : { connections: [], last_imported_at: null },
    );
  }

  get lastImportedAt(): string | null {
    return this.network.last_imported_at;
  }

  /** Every word must be found in the name, the title or the company. */
  search(query = ''): NetworkConnection[] {
    // Without words the stored array itself is returned, not a copy, so callers must not sort or
    // change it. The line breaks between the fields keep a word from matching across two of them.
    const words = query.toLowerCase().split(/\s+/).filter(Boolean);
    if (words.length === 0) return this.network.connections;
    return this.network.connections.filter(({ full_name, title, company }) => {
      const content = `${full_name}\n${title}\n${company}`.toLowerCase();
      return words.every((word) => content.includes(word));
    });
  }

  /** Adds whom it doesn't know and brings the others up to date; tells how many were new. */
  import(people: Omit<NetworkConnection, 'id'>[]): number {
    const known = new Map(this.network.connections.map((one) => [keyOf(one), one]));
    const before = known.size;
    for (const person of people) {
      const key = keyOf(person);
      // The new data replaces the old entry as a whole, but the id stays, so references to it
      // remain valid. Someone who occurs twice in one import is counted once, and the later entry
      // wins.
      known.set(key, { ...person, id: known.get(key)?.id ?? randomUUID() });
    }
    // The dates are ISO text, so comparing them as text also orders them by time.
    this.network.connections = [...known.values()].sort((a, b) =>
      b.connected_on.localeCompare(a.connected_on),
    );
    this.network.last_imported_at = new Date().toISOString();
    this.store.changed(this.name);
    // With 3 people known and an import of 1 of them and 2 others, this is 5 − 3 = 2.
    return known.size - before;
  }

  remove(id: string): boolean {
    const left = this.network.connections.filter((one) => one.id !== id);
    // Nothing was taken out, so the id is unknown and the store isn't told of a change.
    if (left.length === this.network.connections.length) return false;
    this.network.connections = left;
    this.store.changed(this.name);
    return true;
  }
}

/** A connection as one of the user's accounts. */
export function contactOf(person: Omit<NetworkConnection, 'id'>): Contact {
  const { full_name, title, company, email, linkedin_url, connected_on } = person;
  // Noon UTC falls on the same calendar date in nearly every time zone. Without a connection date
  // this text is no valid time, and the two fields that use it are left out below.
  const noon = `${connected_on}T12:00:00.000Z`;
  // Everything after the first space is the last name: "Ines van Calder" gives "Ines" and "van
  // Calder", and a single word leaves the last name empty.
  const [first_name, ...others] = full_name.split(' ');
  const addresses = [
    { type: 'email', value: email },
    { type: 'linkedin_url', value: linkedin_url },
  ];
  return {
    entity_type: 'person',
    display_name: full_name,
    first_name,
    last_name: others.join(' '),
    attributes: { ...(email && { email }), ...(title && { title }), ...(company && { company }) },
    source_type: 'linkedin_import',
    ...(connected_on && { first_seen_at: noon, last_activity_at: noon }),
    addresses: addresses.filter(({ value }) => value),
  };
}

/** LinkedIn leaves the address out for people who have hidden it. */
function keyOf({ linkedin_url, full_name, company }: Omit<NetworkConnection, 'id'>): string {
  // Case and one closing slash don't make a different person. Without a profile address, the name
  // and company together are the key.
  return linkedin_url.toLowerCase().replace(/\/$/, '') || `${full_name}\n${company}`.toLowerCase();
}
