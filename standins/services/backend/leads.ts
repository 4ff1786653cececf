/*
 * Serves the lead tables over HTTP: listing, searching, importing, growing, enriching and reading
 * them. Handlers check the request, fetch the user's table from the store and leave the work to
 * LeadTables, which gives rows and cells times at which they start to show. Reads therefore filter
 * by the clock, and a client that polls sees a table fill. After a search or a growth, the leads
 * are also made into accounts, which reading a table then links to its rows.
 */
import { fields, text, wholeNumber } from '../http';
import { AccountBook } from './account-book';
import { ConnectionBook } from './connection-book';
import { accountIdOf, bringInLeads, knownLeads } from './lead-accounts';
import { acceptCsv, readUpload } from './lead-imports';
import { reasoning } from './lead-reasoning';
import { foundRows, type LeadTable, LeadTables, readCells, tableStatus } from './lead-tables';
import { type LeadType, readCriteria } from './made-up-leads';
import { type BackendCall, type BackendRoute, Refusal } from './route';

/**
 * The most rows that one search or one growth may ask for; a table can grow past it over several
 * requests.
 */
const MAX_ROWS = 500;

/**
 * A new LeadTables for each call is enough, because the tables and their index live in the store.
 */
const tables = ({ store, userId, leadFillMs }: BackendCall) =>
  new LeadTables(store, userId, leadFillMs);

/**
 * The order counts, as the first fitting route answers: "/lead-tables-v2/datasets" also fits
 * "/lead-tables-v2/:table" and must stand before it.
 */
export const leadRoutes: BackendRoute[] = [
  {
    method: 'GET',
    pattern: '/lead-tables-v2/datasets',
    handler: (call) => {
      const wanted = (call.query.get('q') ?? '').trim().toLowerCase();
      const found = tables(call)
        .list()
        .filter((table) => table.name.toLowerCase().includes(wanted));
      // `total` counts all matches and not just this page. An offset of 50 without a limit gives
      // matches 50 to 99.
      const start = wholeNumber(call.query.get('offset'), 0);
      const end = start + wholeNumber(call.query.get('limit'), 50);
      return { datasets: found.slice(start, end).map(summary), total: found.length };
    },
  },
  {
    method: 'POST',
    pattern: '/lead-tables-v2/preview-dataset',
    handler: ({ body }) => {
      const { search, type } = readSearch(fields(body));
      const enrichments = type === 'people' ? ['Email', 'LinkedIn'] : ['Website', 'Employees'];
      return {
        search: { criteria: readCriteria(search).map((description) => ({ description })) },
        enrichments: enrichments.map((description) => ({ description })),
      };
    },
  },
  {
    method: 'POST',
    pattern: '/lead-tables-v2/generate-enhanced-v2',
    handler: (call) => {
      const body = fields(call.body);
      // An upload_id makes this an import of the stored file; without one, the body must carry a
      // search_query.
      const table = body.upload_id ? importTable(call, body) : searchTable(call, body);
      return { table_id: table.id, name: table.name, status: tableStatus(table).status };
    },
  },
  {
    method: 'POST',
    pattern: '/lead-tables-v2/upload-dataset-csv',
    handler: acceptCsv,
  },
  {
    method: 'GET',
    pattern: '/lead-tables-v2/rows/:row',
    handler: (call) => {
      // A row's id is its table's 36-character id, a hyphen and the row's number, so the id alone
      // leads to the table.
      const found = tables(call).findRow(call.params.row!);
      if (!found) throw new Refusal(404, 'Row not found');
      return { id: found.row.id, table_id: found.table.id, reasoning: reasoning(found) };
    },
  },
  {
    method: 'GET',
    pattern: '/lead-tables-v2/:table',
    handler: (call) => {
      const table = existing(call);
      // Paging runs over the rows that show by now, so total_rows rises from one request to the
      // next while the table fills.
      const found = foundRows(table);
      const start = wholeNumber(call.query.get('row_offset'), 0);
      const rows = found.slice(start, start + wholeNumber(call.query.get('row_limit'), 100));
      const accounts = new AccountBook(call.store, call.userId);
      const known = new ConnectionBook(call.store, call.userId).search();
      return {
        table: { ...summary(table), description: table.description, table_type: table.type },
        columns: table.columns,
        rows: rows.map((row) => ({
          id: row.id,
          entity_id: accountIdOf(accounts, table, row) ?? null,
          cells: Object.fromEntries(
            readCells(table, row).ready.map(([column, value]) => [column.id, value]),
          ),
        })),
        pagination: { total_rows: found.length },
        connections: knownLeads(known, table, rows),
      };
    },
  },
  {
    method: 'GET',
    pattern: '/lead-tables-v2/:table/columns',
    handler: (call) => ({ columns: existing(call).columns }),
  },
  {
    method: 'GET',
    pattern: '/lead-tables-v2/:table/get-dataset-status',
    handler: (call) => {
      const table = existing(call);
      return { table_id: table.id, ...tableStatus(table) };
    },
  },
  {
    method: 'POST',
    pattern: '/lead-tables-v2/:table/find-more-results',
    handler: (call) => {
      const table = existing(call);
      if (table.criteria.length === 0) {
        const why = 'This dataset came from a file, so there is no search that could find more.';
        throw new Refusal(409, why);
      }
      const count = readCount(fields(call.body).count, 10);
      tables(call).grow(table, count);
      // All rows are gone through again, but leads that already have an account are found by their
      // identifier and not added twice.
      bringInLeads(new AccountBook(call.store, call.userId), table);
      // `grow` changed this same table object, so the status already counts the new rows: 10 shown
      // plus 10 to come reads as "generating" with a completion of 50.
      return { table_id: table.id, requested: count, ...tableStatus(table) };
    },
  },
  {
    method: 'POST',
    pattern: '/lead-tables/:table/columns',
    handler: (call) => {
      const { name, column_type } = fields(call.body);
      const column = text(name).trim();
      if (!column) throw new Refusal(422, 'name is required');
      // A name that the table already has gives back the existing column with its old type, so
      // repeating the request adds nothing.
      return {
        column: tables(call).addColumn(existing(call), column, text(column_type) || 'text'),
      };
    },
  },
  {
    method: 'POST',
    pattern: '/lead-tables-v2/:table/enrich-column-v2',
    handler: (call) => {
      const { column_name, row_limit } = fields(call.body);
      const table = existing(call);
      const column = table.columns.find(({ name }) => name === column_name);
      if (!column) throw new Refusal(404, `No column named ${text(column_name) || '(missing)'}`);
      // The limit counts rows from the top, while rows_queued counts only those that lacked a
      // value: if 4 of the first 10 have one, 6 are queued.
      const limit = typeof row_limit === 'number' ? row_limit : table.rows.length;
      const rows_queued = tables(call).enrich(table, column, limit);
      return { table_id: table.id, column_name: column.name, rows_queued };
    },
  },
  {
    // The rows by column name, as the application's progress polling reads them.
    method: 'GET',
    pattern: '/leads/tables/:table',
    handler: (call) => {
      const table = existing(call);
      const rows = foundRows(table).map((row) => {
        // A cell being looked up has no value here, only a flag: "Email" is absent and
        // "Email_is_loading" is true until its time has come.
        const { ready, loading } = readCells(table, row);
        return {
          id: row.id,
          data: Object.fromEntries([
            ...ready.map(([column, value]) => [column.name, value]),
            ...loading.map((column) => [`${column.name}_is_loading`, true]),
          ]),
        };
      });
      return { table_id: table.id, name: table.name, rows };
    },
  },
];

/**
 * Looks only in the user's own index, so the id of another user's table gives 404 like an unknown
 * one.
 */
function existing(call: BackendCall): LeadTable {
  const table = tables(call).get(call.params.table!);
  if (!table) throw new Refusal(404, 'Dataset not found');
  return table;
}

function summary(table: LeadTable) {
  return {
    id: table.id,
    name: table.name,
    status: tableStatus(table).status,
    updated_at: table.updated_at,
    row_count: foundRows(table).length,
  };
}

function searchTable(call: BackendCall, body: Record<string, unknown>): LeadTable {
  const { search, type } = readSearch(body);
  // Criteria sent by the client replace those read from the search text, even when the list is
  // empty.
  const criteria = Array.isArray(body.criteria) ? body.criteria.map(String) : readCriteria(search);
  const about = { name: text(body.title).trim() || search, description: search, type, criteria };
  const table = tables(call).create(about, readCount(body.row_count, 10));
  // Must follow `create`, which puts in the rows that are read here.
  bringInLeads(new AccountBook(call.store, call.userId), table);
  return table;
}

function importTable(call: BackendCall, body: Record<string, unknown>): LeadTable {
  const sheet = readUpload(call, text(body.upload_id));
  const name = text(body.title).trim();
  if (!name) throw new Refusal(422, 'title is required');
  const about = { name, description: '', type: readType(body), criteria: [] };
  // The file's length is both the default and the limit, so MAX_ROWS doesn't apply to imports. A
  // file with nothing but heads has length 0, which is below the least count of 1 and is refused.
  const { length } = sheet.rows;
  return tables(call).import(about, sheet, readCount(body.row_count, length, length));
}

function readSearch(body: Record<string, unknown>): { search: string; type: LeadType } {
  const search = text(body.search_query).trim();
  if (!search) throw new Refusal(422, 'search_query is required');
  return { search, type: readType(body) };
}

function readType(body: Record<string, unknown>): LeadType {
  const type = text(body.table_type) || 'companies';
  if (type !== 'companies' && type !== 'people' && type !== 'custom') {
    throw new Refusal(422, 'table_type must be companies, people or custom');
  }
  return type;
}

/**
 * Null and undefined take the fallback. Nothing is converted or clamped: "10" as a string, 2.5, 0
 * and, with the usual limit, 501 are all refused.
 */
function readCount(value: unknown, fallback: number, most = MAX_ROWS): number {
  const count = value ?? fallback;
  if (!Number.isInteger(count) || Number(count) < 1 || Number(count) > most) {
    throw new Refusal(422, 'So many rows are not to be had');
  }
  return Number(count);
}
