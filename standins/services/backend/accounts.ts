/*
 * Answers the requests about a user's accounts: listing and searching them, adding and editing
 * them, importing contacts, recording events and moving identifiers between accounts. A handler
 * reads the loosely typed body through the helpers at the end, which throw a Refusal when
 * something required is missing, and then hands the result to an AccountBook. Bodies are checked
 * before the book is changed, so a refused body leaves nothing half done. Routes with an :id look
 * the account up through existing, which turns an unknown id into a 404.
 */
import { fields, text, wholeNumber } from '../http';
import { type Account, AccountBook, type Contact } from './account-book';
import { type BackendCall, type BackendRoute, Refusal } from './route';

/**
 * Books are made per use and not shared: a handler may pass an account that existing found through
 * one book to another, which relies on both working on the same stored data.
 */
const book = ({ store, userId }: BackendCall) => new AccountBook(store, userId);

/** What a user may change of an account; each is a text that mustn't be empty. */
const CHANGEABLE = ['display_name', 'first_name', 'last_name', 'entity_type', 'confidence_state'];

export const accountRoutes: BackendRoute[] = [
  {
    method: 'GET',
    pattern: '/accounts/entities',
    handler: (call) => {
      const found = book(call).search(call.query.get('q') ?? '', call.query.get('type') ?? '');
      const limit = wholeNumber(call.query.get('limit'), 30);
      // Pages count from 1: with a limit of 30, page 2 starts at 30 and ends before 60. The total
      // is taken before slicing, so it counts the matches on all pages.
      const start = (wholeNumber(call.query.get('page'), 1) - 1) * limit;
      return { entities: found.slice(start, start + limit), total_count: found.length };
    },
  },
  {
    method: 'GET',
    pattern: '/accounts/entities/counts',
    handler: (call) => {
      const accounts = book(call);
      return {
        all: accounts.count(''),
        person: accounts.count('person'),
        company: accounts.count('company'),
        custom: accounts.count('custom'),
      };
    },
  },
  {
    method: 'GET',
    pattern: '/accounts/search',
    handler: (call) => {
      const found = book(call).search(call.query.get('q') ?? '', call.query.get('type') ?? '');
      const entities = found.slice(0, 20).map((account) => {
        // Without a primary identifier the first one stands in; an account with no identifiers
        // gets null for both canonical fields.
        const main = account.identifiers.find((one) => one.is_primary) ?? account.identifiers[0];
        return {
          ...account,
          canonical_identifier: main?.identifier_value ?? null,
          canonical_identifier_type: main?.identifier_type ?? null,
        };
      });
      return { entities, total_count: found.length };
    },
  },
  {
    method: 'POST',
    pattern: '/accounts/entities',
    handler: (call) => book(call).add(newAccount(fields(call.body))),
  },
  {
    method: 'POST',
    pattern: '/accounts/resolve',
    handler: (call) => {
      const body = fields(call.body);
      const { type, value } = identifier(body);
      const accounts = book(call);
      const known = accounts.findBy(type, value);
      if (known) {
        // Whoever adds an archived account wants it back.
        if (known.confidence_state === 'suppressed') {
          accounts.change(known, { confidence_state: 'resolved' });
        }
        return { entity: known, created: false };
      }
      // newAccount may still refuse the body for want of a name. It runs before add, so no account
      // is left behind without its identifier.
      const entity = accounts.add(newAccount(body));
      accounts.identify(entity, type, value);
      return { entity, created: true };
    },
  },
  {
    method: 'POST',
    pattern: '/accounts/import',
    handler: (call) => {
      const { source, contacts } = fields(call.body);
      if (!Array.isArray(contacts)) throw new Refusal(422, 'contacts must be a list');
      // All contacts are read before the first is brought in, so one without any usable name
      // refuses the whole import and not just its own row. Contacts that bringIn doesn't report as
      // new count only towards the total.
      const people = contacts.map((contact) => readContact(fields(contact), text(source)));
      const accounts = book(call);
      const isNew = people.map((person) => accounts.bringIn(person).isNew);
      return { imported_count: isNew.filter(Boolean).length, total: isNew.length };
    },
  },
  {
    method: 'POST',
    pattern: '/accounts/events/batch',
    handler: (call) => {
      const { events } = fields(call.body);
      if (!Array.isArray(events)) throw new Refusal(422, 'events must be a list');
      const accounts = book(call);
      const results = events.map((event) => accounts.record(fields(event)));
      const count = (result: string) => results.filter((one) => one === result).length;
      return {
        accepted: count('accepted'),
        duplicates: count('duplicate'),
        unmatched: count('unmatched'),
      };
    },
  },
  {
    method: 'GET',
    pattern: '/accounts/entities/:id',
    handler: (call) => existing(call),
  },
  {
    method: 'PATCH',
    pattern: '/accounts/entities/:id',
    handler: (call) => {
      const account = existing(call);
      const changes = fields(call.body);
      // Every field is checked before any is applied: one unknown name or blank value refuses the
      // whole request. The trimming serves only this check, and the values go on to the book as
      // they were sent.
      for (const [name, value] of Object.entries(changes)) {
        if (!CHANGEABLE.includes(name) || !text(value).trim()) {
          throw new Refusal(422, `${name} can't be changed to this`);
        }
      }
      return book(call).change(account, changes);
    },
  },
  {
    method: 'GET',
    pattern: '/accounts/entities/:id/timeline',
    handler: (call) => {
      const source = call.query.get('source_type');
      const all = book(call)
        .activities(existing(call))
        .filter((activity) => !source || activity.source_type === source);
      // The cursor is an offset into the filtered list, so it holds only for the same source_type.
      // With 45 activities and a limit of 20 the cursors handed out are "20", "40" and then null,
      // as 60 is past the end.
      const start = wholeNumber(call.query.get('cursor'), 0);
      const end = start + wholeNumber(call.query.get('limit'), 20);
      return {
        activities: all.slice(start, end),
        next_cursor: end < all.length ? String(end) : null,
      };
    },
  },
  {
    method: 'POST',
    pattern: '/accounts/entities/:id/identifiers',
    handler: (call) => {
      const { type, value } = identifier(fields(call.body));
      const account = existing(call);
      const accounts = book(call);
      const owner = accounts.findBy(type, value);
      if (owner && owner.id !== account.id) {
        // No list shows an archived account, so nobody could take it away there.
        if (owner.confidence_state !== 'suppressed') {
          throw new Refusal(409, `${value} already belongs to ${owner.display_name}`);
        }
        // forget wants the id of the identifier, which is taken from what identify returns for the
        // archived owner. The owner has to let go before the other account is given it, since
        // AccountIndex keeps the first holder of an identifier.
        accounts.forget(owner, accounts.identify(owner, type, value).id);
      }
      return accounts.identify(account, type, value);
    },
  },
  {
    method: 'DELETE',
    pattern: '/accounts/entities/:id/identifiers/:identifier',
    handler: (call) => {
      // An unknown account is refused inside existing already, so this 404 is about the identifier
      // alone.
      if (!book(call).forget(existing(call), call.params.identifier!)) {
        throw new Refusal(404, 'Identifier not found');
      }
      return { removed: true };
    },
  },
];

function existing(call: BackendCall): Account {
  const account = book(call).get(call.params.id!);
  if (!account) throw new Refusal(404, 'Account not found');
  return account;
}

function readContact(body: Record<string, unknown>, source: string): Contact {
  const identifiers = Array.isArray(body.identifiers) ? body.identifiers.map(fields) : [];
  const addresses = identifiers.map(({ type, value }) => ({
    type: text(type),
    value: text(value),
  }));
  const names = [text(body.first_name), text(body.last_name)].filter(Boolean).join(' ');
  // A contact needs no name of its own: first name "Ann" and last name "Lee" give "Ann Lee", and
  // with neither the first address is used. Only when that is missing too does newAccount refuse.
  const display_name = text(body.display_name) || names || addresses[0]?.value;
  const company = text(body.company);
  // The name found above replaces the one in the body, so newAccount sees the fallback as if it
  // had been sent.
  const about = newAccount({ ...body, display_name });
  return {
    ...about,
    attributes: { ...about.attributes, ...(company && { company }) },
    confidence_state: text(body.confidence_state) || 'provisional',
    source_type: source === 'csv' ? 'csv_import' : 'auto_extracted',
    addresses,
  };
}

function newAccount(body: Record<string, unknown>) {
  const names = {
    ...(text(body.first_name) && { first_name: text(body.first_name) }),
    ...(text(body.last_name) && { last_name: text(body.last_name) }),
  };
  // A name of nothing but spaces counts as none and falls back to the first and last name, in that
  // order, with a space between when both are given.
  const display_name = text(body.display_name).trim() || Object.values(names).join(' ');
  if (!display_name) throw new Refusal(422, 'display_name is required');
  return {
    entity_type: text(body.entity_type) || 'person',
    display_name,
    ...names,
    attributes: fields(body.attributes),
  };
}

function identifier(body: Record<string, unknown>) {
  const type = text(body.identifier_type);
  // The value is trimmed before the check, so one made only of spaces is refused as missing.
  const value = text(body.identifier_value).trim();
  if (!type || !value) throw new Refusal(422, 'identifier_type and identifier_value are required');
  return { type, value };
}
