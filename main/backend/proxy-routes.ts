/**
 * Every call that the page may make to the backend. `{id}` is one path segment, `{uuid}` 36 hex
 * digits and hyphens in either case, `[/]` an optional slash, `[?]` an optional query and `(a|b)`
 * one of the alternatives. A route without `[?]` takes no query, except behind an `{id}`.
 */
const ALLOWED_PROXY_ROUTES: readonly ProxyRoute[] = `
GET /gmail/connections
GET /gmail/auth-url
DELETE /gmail/disconnect/{id}
POST /gmail/set-primary-email[?]
GET /gmail/email-logs[?]

GET /google/calendar/connections
GET /google/calendar/auth-url[?]
GET /google/calendar/connection-status
GET /google/calendar/events[?]
POST /google/calendar/sync
POST /google/calendar/events
POST /google/calendar/set-primary[?]
DELETE /google/calendar/disconnect/{id}

GET /meetings[/][?]
GET /meetings/{id}
POST /meetings[/]
PATCH /meetings/{id}
POST /meetings/{id}/notes
POST /meetings/{id}/structure[?]
POST /meetings/deduplicate
GET /meetings/recipes
POST /sharing/meetings/{id}/share
DELETE /sharing/shared-meeting/{id}

GET /linkedin/credentials/list
POST /linkedin/credentials/(disconnect|validate)
POST /linkedin/auth/(login|verify-code)

GET /users/profile/complete
GET /feature-access/status[?]
POST /feature-access/request
POST /chat/report-conversation

GET /accounts/entities[?]
GET /accounts/entities/{id}
POST /accounts/entities
PATCH /accounts/entities/{id}
GET /accounts/entities/{id}/timeline[?]
POST /accounts/events/batch
POST /accounts/resolve
GET /accounts/search[?]
POST /accounts/entities/{id}/identifiers
DELETE /accounts/entities/{id}/identifiers/{id}

GET /campaigns[/][?]
GET /campaigns/{id}
POST /campaigns[/]
PATCH /campaigns/{id}
DELETE /campaigns/{id}
POST /campaigns/{id}/execute
POST /campaigns/{id}/pause
POST /campaigns/{id}/resume
GET /campaigns/{id}/stats
GET /campaigns/{id}/recipients[?]
POST /campaigns/{id}/recipients
POST /campaigns/{id}/recipients/enroll-from-dataset
PATCH /campaigns/{id}/recipients/{id}
DELETE /campaigns/{id}/recipients/{id}
POST /campaigns/{id}/recipients/{id}/retry
POST /campaigns/{id}/recipients/{id}/re-enroll
POST /campaigns/{id}/recipients/batch-remove
POST /campaigns/{id}/test-send
POST /campaigns/{id}/activate
POST /campaigns/{id}/status[?]
GET /campaigns/{id}/workflow
POST /campaigns/{id}/workflow/detach
GET /campaigns/{id}/datasets
POST /campaigns/{id}/datasets
DELETE /campaigns/{id}/datasets/{id}[?]

GET /email-templates[/]
POST /email-templates[/]
GET /email-templates/{id}
PUT /email-templates/{id}
DELETE /email-templates/{id}
GET /email-templates/stats/usage
POST /email-templates/{id}/duplicate[?]
POST /email-templates/{id}/send
POST /email-templates/send

GET /lead-tables-v2/datasets[?]
GET /lead-tables-v2/{id}/columns
GET /lead-tables-v2/rows/{id}
GET /lead-tables-v2/{uuid}[?]
POST /lead-tables-v2/preview-dataset
POST /lead-tables-v2/generate-enhanced-v2
POST /lead-tables-v2/{uuid}/find-more-results
POST /lead-tables-v2/{uuid}/enrich-column-v2
POST /lead-tables/{uuid}/columns

GET /user-network/connections[?]
DELETE /user-network/connections[/{id}]
GET /user-network/stats
`
  .split('\n')
  .filter(Boolean)
  .map((row) => {
    const [method = '', pattern = ''] = row.split(' ');
    return { method, pattern: compile(pattern) };
  });

export interface ProxyRoute {
  readonly method: string;
  /** Matches the whole path, query included. */
  readonly pattern: RegExp;
}

/** Whether the page may make this call, and its path stays where the route says. */
export function isRouteAllowed(method: string, path: string): boolean {
  const wanted = method.toUpperCase();
  return (
    typeof path === 'string' &&
    ALLOWED_PROXY_ROUTES.some((route) => route.method === wanted && route.pattern.test(path)) &&
    staysInPlace(path)
  );
}

/** The path for a log line, without the identifiers in it. */
export function buildSafePath(path: string): string {
  return path.replace(/\/[0-9a-f-]{36}/gi, '/:id');
}

function compile(pattern: string): RegExp {
  const source = pattern
    .replace('[/{id}]', '(?:/[^/]+)?')
    .replace('[/]', '/?')
    .replace('[?]', '(?:\\?.*)?')
    .replaceAll('{id}', '[^/]+')
    .replaceAll('{uuid}', '[0-9a-f-]{36}');
  return new RegExp(`^${source}$`, pattern.includes('{uuid}') ? 'i' : '');
}

/**
 * An identifier must not lead out of its route: address parsing and servers resolve dot segments
 * and read a backslash as a slash, also when they are escaped.
 */
function staysInPlace(path: string): boolean {
  if (/[\\#]|\p{Cc}/u.test(path)) return false;
  const segments = path.split('?', 1)[0]?.split('/') ?? [];
  try {
    return segments.map(decodeURIComponent).every(isPlainSegment);
  } catch {
    return false;
  }
}

function isPlainSegment(segment: string): boolean {
  return segment !== '.' && segment !== '..' && !/[\\/#]|\p{Cc}/u.test(segment);
}
