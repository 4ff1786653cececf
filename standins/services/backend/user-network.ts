/*
 * Serves a user's network of connections: searching it page by page, removing one, counting them
 * and importing a file. Each request builds its own ConnectionBook over the store, so nothing is
 * kept here between requests. An import also feeds the same people into the user's accounts.
 */
import { readForm, wholeNumber } from '../http';
import { AccountBook } from './account-book';
import { ConnectionBook, contactOf } from './connection-book';
import { readLinkedInExport } from './linkedin-export';
import { type BackendCall, type BackendRoute, Refusal } from './route';

const book = ({ store, userId }: BackendCall) => new ConnectionBook(store, userId);

export const userNetworkRoutes: BackendRoute[] = [
  {
    method: 'GET',
    pattern: '/user-network/connections',
    handler: (call) => {
      const found = book(call).search(call.query.get('search') ?? '');
      const start = wholeNumber(call.query.get('offset'), 0);
      // An offset of 50 and a limit of 50 give items 50 to 99. The total counts all matches, not
      // just this page.
      const end = start + wholeNumber(call.query.get('limit'), 50);
      return { connections: found.slice(start, end), total: found.length };
    },
  },
  {
    method: 'DELETE',
    pattern: '/user-network/connections/:id',
    handler: (call) => {
      if (!book(call).remove(call.params.id!)) throw new Refusal(404, 'Connection not found');
      return { removed: true };
    },
  },
  {
    method: 'GET',
    pattern: '/user-network/stats',
    handler: (call) => {
      const connections = book(call);
      return {
        total_connections: connections.search().length,
        last_imported_at: connections.lastImportedAt,
      };
    },
  },
  {
    method: 'POST',
    pattern: '/user-network/import',
    handler: async (call) => {
      const file = (await readForm(call)).get('file');
      // A missing part gives null and a plain text field gives a string, so both are refused.
      if (!(file instanceof File)) throw new Refusal(422, 'The part "file" is missing');
      const people = readLinkedInExport(new Uint8Array(await file.arrayBuffer()));
      const imported_count = book(call).import(people);
      const accounts = new AccountBook(call.store, call.userId);
      // Everybody in the file is brought in, including those counted as skipped.
      for (const person of people) accounts.bringIn(contactOf(person));
      return { imported_count, skipped_count: people.length - imported_count };
    },
  },
];
