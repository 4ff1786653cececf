/*
 * Answers table requests from the store in the form that a PostgREST client expects, refusals
 * included. `answerTable` finds the table by the path, then hands a GET to `select` and a POST for
 * the profile to `upsertProfile`; anything else is refused. For a GET, the rows are first cut down
 * to the asking user's and only then filtered, so no filter can widen what is seen. Column names
 * are checked against the table's list, so a misspelt one gives an error and not an empty result.
 */
import { readFeatures } from './features';
import { fields, type Incoming, type Reply } from './http';
import { PROFILE_COLUMNS, readProfile, writeProfile } from './profiles';
import type { Store } from './store';

type Row = Record<string, unknown>;

/** Each table gives only the rows that the asking user may see. */
const TABLES: Record<string, { columns: string[]; own: (store: Store, userId: string) => Row[] }> =
  {
    user_profiles: {
      columns: PROFILE_COLUMNS,
      own: (store, userId) => {
        const row = readProfile(store, userId);
        return row ? [{ ...row }] : [];
      },
    },
    feature_access: {
      columns: ['user_id', 'feature', 'enabled'],
      own: (store, userId) =>
        Object.entries(readFeatures(store, userId)).map(([feature, { enabled }]) => ({
          user_id: userId,
          feature,
          enabled,
        })),
    },
  };

/**
 * The sign-in service's tables under /rest/v1: selects with `eq` filters, and the profile upsert.
 * Whoever comes without a user finds them empty.
 */
export function answerTable(store: Store, userId: string | undefined, incoming: Incoming): Reply {
  const name = incoming.path.slice('/rest/v1/'.length);
  // `hasOwn` keeps a path such as /rest/v1/constructor from finding what plain objects inherit.
  const table = Object.hasOwn(TABLES, name) && TABLES[name];
  if (!table) {
    return refuse(404, 'PGRST205', `Could not find the table 'public.${name}' in the schema cache`);
  }
  if (incoming.method === 'GET') {
    return select(table.columns, userId ? table.own(store, userId) : [], incoming);
  }
  if (incoming.method === 'POST' && name === 'user_profiles') {
    return upsertProfile(store, userId, incoming);
  }
  return refuse(403, '42501', `permission denied for table ${name}`);
}

function select(columns: string[], rows: Row[], { query, request }: Incoming): Reply {
  const wanted = query.get('select') ?? '*';
  const picked = wanted === '*' ? columns : wanted.split(',').map((column) => column.trim());
  let found = rows;
  // Each filter narrows what the one before left, so several together mean "and". Both sides are
  // compared as text: `enabled=eq.true` is cut to "true" and matches the boolean true.
  for (const [column, condition] of query) {
    if (column === 'select' || column === 'limit') continue;
    if (!columns.includes(column)) return unknownColumn(column);
    if (!condition.startsWith('eq.')) {
      return refuse(400, 'PGRST100', `Only "eq" filters are served here, not "${condition}"`);
    }
    found = found.filter((row) => String(row[column]) === condition.slice(3));
  }
  // Checked even when no row is left, so a wrong name is refused for an empty table too.
  const missing = picked.find((column) => !columns.includes(column));
  if (missing) return unknownColumn(missing);
  const answer = found.map((row) => Object.fromEntries(picked.map((key) => [key, row[key]])));

  // This Accept value asks for one bare object instead of a list, which only exactly one row can
  // give: none, or two, end in 406.
  if (!request.headers.accept?.includes('vnd.pgrst.object')) return { status: 200, body: answer };
  if (answer.length === 1) return { status: 200, body: answer[0] };
  return refuse(
    406,
    'PGRST116',
    'Cannot coerce the result to a single JSON object',
    `The result contains ${answer.length} rows`,
  );
}

function upsertProfile(
  store: Store,
  userId: string | undefined,
  { body, request }: Incoming,
): Reply {
  const row = fields(Array.isArray(body) ? body[0] : body);
  const unknown = Object.keys(row).find((column) => !PROFILE_COLUMNS.includes(column));
  if (unknown) return unknownColumn(unknown);
  // A row without `user_id` is refused as well, so a profile is written only under the asking
  // user's own id.
  if (!userId || row.user_id !== userId) {
    const message = 'new row violates row-level security policy for table "user_profiles"';
    return refuse(403, '42501', message);
  }
  const prefer = request.headers.prefer ?? '';
  // Has to be read before the write: it decides between a conflict and a merge, and later between
  // 201 for a new row and 200 for a merged one.
  const exists = readProfile(store, userId);
  if (exists && !prefer.includes('resolution=merge-duplicates')) {
    const message = 'duplicate key value violates unique constraint "user_profiles_pkey"';
    return refuse(409, '23505', message);
  }
  const written = writeProfile(store, userId, row);
  const status = exists ? 200 : 201;
  return prefer.includes('return=representation') ? { status, body: [written] } : { status };
}

const unknownColumn = (column: string) =>
  refuse(400, 'PGRST204', `Could not find the '${column}' column in the schema cache`);

export const refuseTableToken = () => refuse(401, 'PGRST301', 'JWT expired or invalid');

function refuse(status: number, code: string, message: string, details?: string): Reply {
  return { status, body: { code, message, details: details ?? null, hint: null } };
}
