/*
 * Pins the exact request that the REST functions make, by replacing the bridge's proxy with a mock
 * and comparing method, path and body with a table. Each row names a function, its arguments and
 * what should arrive at the proxy, so a new operation is covered by adding a row. Separate tests
 * cover what the table can't show: ids that are refused, answers that report a failure, and the
 * country derived from the interface language. The mock is shared by the tests and reset after
 * each one.
 */
import { afterEach, expect, test, vi } from 'vitest';
import * as rest from '.';

/**
 * Widened to a record so that the table can look functions up by name. The names are plain
 * strings, so a misspelt one shows up only when its row runs.
 */
const wrappers: Record<string, unknown> = { ...rest };

const apiProxy = vi.fn();
// Stubbed once for the whole run: `call` looks `window.api` up at each request, so it finds the
// mock whenever it is called.
vi.stubGlobal('window', { api: { tindral: { apiProxy } } });
// Clears the recorded calls as well as the prepared answer. Without it the first recorded call
// would remain that of the first row, and later rows would be compared with the wrong request.
afterEach(() => apiProxy.mockReset());

/**
 * A plain UUID, which encoding leaves unchanged, so the expected paths can contain it as it is.
 */
const ID = '3f0c9a52-5a6b-4c2e-9d3a-0b1c2d3e4f50';
const body = { some: 'thing' };

/** Wrapper, its arguments, and the request it makes: "method path", then the body if any. */
const requests: [name: string, unknown[], ...unknown[]][] = [
  ['getAllGmailConnections', [], 'GET /gmail/connections'],
  ['disconnectGmail', ['a/../b'], 'DELETE /gmail/disconnect/a%2F..%2Fb'],
  ['setPrimaryGmail', ['a&b=c'], 'POST /gmail/set-primary-email?gmail_token_id=a%26b%3Dc'],
  ['getAllCalendarConnections', [], 'GET /google/calendar/connections'],
  ['disconnectCalendar', ['7'], 'DELETE /google/calendar/disconnect/7'],
  ['setPrimaryCalendar', ['7'], 'POST /google/calendar/set-primary?connection_id=7'],
  ['syncCalendar', [], 'POST /google/calendar/sync'],
  ['getCalendarEvents', [], 'GET /google/calendar/events?days_ahead=7&days_behind=0&limit=500'],
  ['createCalendarEvent', [body], 'POST /google/calendar/events', body],
  ['getMeetings', [], 'GET /meetings/?limit=15&offset=0'],
  ['getMeeting', [ID], `GET /meetings/${ID}`],
  ['updateMeeting', [ID, body], `PATCH /meetings/${ID}`, body],
  ['saveMeetingNotes', [ID, body], `POST /meetings/${ID}/notes`, body],
  ['structureMeetingNotes', [ID], `POST /meetings/${ID}/structure`],
  ['structureMeetingNotes', [ID, 'a b'], `POST /meetings/${ID}/structure?recipe_id=a%20b`],
  ['shareMeeting', [ID, 'Ada'], `POST /sharing/meetings/${ID}/share`, { sharer_name: 'Ada' }],
  ['getAllLinkedInConnections', [], 'GET /linkedin/credentials/list'],
  ['disconnectLinkedIn', ['7'], 'POST /linkedin/credentials/disconnect', { credential_id: '7' }],
  ['validateLinkedInToken', ['7'], 'POST /linkedin/credentials/validate', { credential_id: '7' }],
  [
    'loginLinkedIn',
    ['a@b.c', 'pw'],
    'POST /linkedin/auth/login',
    { email: 'a@b.c', password: 'pw', country: 'UK' },
  ],
  [
    'verifyLinkedInCode',
    ['a@b.c', '12'],
    'POST /linkedin/auth/verify-code',
    { email: 'a@b.c', code: '12', country: 'UK' },
  ],
  [
    'getEntities',
    [{ type: '', q: 'big co', page: 0, limit: 20 }],
    'GET /accounts/entities?q=big+co&limit=20',
  ],
  ['getEntityCounts', [], 'GET /accounts/entities/counts'],
  ['getEntity', ['e1'], 'GET /accounts/entities/e1'],
  [
    'getEntityTimeline',
    ['e1', { cursor: 'c', limit: 5 }],
    'GET /accounts/entities/e1/timeline?cursor=c&limit=5',
  ],
  ['searchEntities', ['', 'person'], 'GET /accounts/search?q=&type=person'],
  ['resolveEntity', [body], 'POST /accounts/resolve', body],
  ['createEntity', [body], 'POST /accounts/entities', body],
  ['updateEntity', ['e1', body], 'PATCH /accounts/entities/e1', body],
  ['ingestEvents', [[body]], 'POST /accounts/events/batch', { events: [body] }],
  ['addIdentifier', ['e1', body], 'POST /accounts/entities/e1/identifiers', body],
  ['removeIdentifier', ['e1', 'i1'], 'DELETE /accounts/entities/e1/identifiers/i1'],
  ['listCampaigns', [], 'GET /campaigns/'],
  ['getCampaign', ['c1'], 'GET /campaigns/c1'],
  ['createCampaign', [body], 'POST /campaigns/', body],
  ['updateCampaign', ['c1', body], 'PATCH /campaigns/c1', body],
  ['deleteCampaign', ['c1'], 'DELETE /campaigns/c1'],
  ['sendCampaignNow', ['c1'], 'POST /campaigns/c1/execute', {}],
  ['pauseCampaign', ['c1'], 'POST /campaigns/c1/pause'],
  ['resumeCampaign', ['c1'], 'POST /campaigns/c1/resume'],
  ['testSendCampaign', ['c1', body], 'POST /campaigns/c1/test-send', body],
  ['getCampaignStats', ['c1'], 'GET /campaigns/c1/stats'],
  ['listRecipients', ['c1'], 'GET /campaigns/c1/recipients'],
  ['listRecipients', ['c1', { status: '', offset: 0 }], 'GET /campaigns/c1/recipients?offset=0'],
  ['enrollFromDataset', ['c1', body], 'POST /campaigns/c1/recipients/enroll-from-dataset', body],
  ['enrollIndividualRecipient', ['c1', body], 'POST /campaigns/c1/recipients', body],
  ['updateRecipient', ['c1', 'r1', body], 'PATCH /campaigns/c1/recipients/r1', body],
  ['removeRecipient', ['c1', 'r1'], 'DELETE /campaigns/c1/recipients/r1'],
  ['retryRecipient', ['c1', 'r1'], 'POST /campaigns/c1/recipients/r1/retry'],
  ['reEnrollRecipient', ['c1', 'r1', body], 'POST /campaigns/c1/recipients/r1/re-enroll', body],
  ['listEmailTemplates', [], 'GET /email-templates/'],
  ['createEmailTemplate', [body], 'POST /email-templates/', body],
  ['updateEmailTemplate', ['t1', body], 'PUT /email-templates/t1', body],
  ['deleteEmailTemplate', ['t1'], 'DELETE /email-templates/t1'],
  ['getNetworkConnections', [], 'GET /user-network/connections'],
  [
    'getNetworkConnections',
    [{ search: 'a b', offset: 0, limit: 9 }],
    'GET /user-network/connections?search=a+b&offset=0&limit=9',
  ],
  ['deleteNetworkConnection', ['n1'], 'DELETE /user-network/connections/n1'],
  ['getNetworkStats', [], 'GET /user-network/stats'],
  ['listDatasets', [{ q: '  ' }], 'GET /lead-tables-v2/datasets'],
  [
    'listDatasets',
    [{ limit: 5, offset: 0, q: ' co ' }],
    'GET /lead-tables-v2/datasets?limit=5&offset=0&q=co',
  ],
  [
    'getDataset',
    [ID, { limit: 50, offset: 0, sort: 'name', order: 'asc' }],
    `GET /lead-tables-v2/${ID}?row_limit=50&row_offset=0&sort=name&order=asc`,
  ],
  ['getRow', ['r1'], 'GET /lead-tables-v2/rows/r1'],
  ['getDatasetColumns', [ID], `GET /lead-tables-v2/${ID}/columns`],
  [
    'previewDataset',
    ['bakeries'],
    'POST /lead-tables-v2/preview-dataset',
    { search_query: 'bakeries', table_type: 'companies' },
  ],
  ['generateEnhancedLeadTable', [body], 'POST /lead-tables-v2/generate-enhanced-v2', body],
  ['findMoreResults', [ID, 10], `POST /lead-tables-v2/${ID}/find-more-results`, { count: 10 }],
  [
    'ensureDatasetColumn',
    [ID, 'Size'],
    `POST /lead-tables/${ID}/columns`,
    { name: 'Size', column_type: 'text' },
  ],
  [
    'enrichDatasetColumn',
    [ID, 'Size'],
    `POST /lead-tables-v2/${ID}/enrich-column-v2`,
    { column_name: 'Size', row_limit: 'all' },
  ],
];

// The title takes the row's first three entries. Rows without a fourth leave `sentBody` undefined.
test.each(requests)('%s%j sends %s', async (name, args, request, sentBody?: unknown) => {
  // The sign-in rows expect the country "UK", which is what "en-GB" leads to: its region GB is
  // renamed.
  vi.stubGlobal('navigator', { language: 'en-GB' });
  apiProxy.mockResolvedValue({ success: true, data: 'payload' });
  const wrapper = wrappers[name] as (...args: unknown[]) => Promise<unknown>;
  // Getting "payload" back shows that the function returns the answer's `data` and not the
  // envelope around it.
  expect(await wrapper(...args)).toBe('payload');
  // Only the first call is looked at; the assertion on its existence fails the row if nothing was
  // sent.
  const [method, path, body] = apiProxy.mock.calls[0]!;
  expect(`${method} ${path}`).toBe(request);
  // For rows without a body this compares with undefined, so a body sent by mistake fails the row,
  // even an empty object. `toEqual` disregards keys whose value is undefined.
  expect(body).toEqual(sentBody);
});

// Encoding doesn't change dots, so ".." would leave the path as `/campaigns/c1/recipients/..`,
// which resolves to the campaign itself, and a DELETE meant for a recipient would be aimed there.
test('an id that would name another path is refused', () => {
  // The refusal comes while the path is being built, before `call` runs, hence a function that
  // throws and not a rejected promise.
  expect(() => rest.removeRecipient('c1', '..')).toThrow('Not an id');
  expect(apiProxy).not.toHaveBeenCalled();
});

// An answer with `success: false` arrives as a resolved promise; `call` is what turns it into a
// rejection. The expected text only has to occur in the error's message.
test.each([
  [{ success: false, error: 'Not authenticated' }, 'Not authenticated'],
  [{ success: false, error: '' }, 'Request failed'],
])('%j fails with "%s"', async (result, message) => {
  apiProxy.mockResolvedValue(result);
  await expect(rest.call('GET', '/x')).rejects.toThrow(message);
});

// The second part of the language tag counts, in either case: "pt-br" gives BR. "de" has no such
// part, AT isn't in the list, and in "zh-Hant-TW" the second part is the script, so all three end
// up as US.
test.each([
  ['de', 'US'],
  ['de-AT', 'US'],
  ['en-GB', 'UK'],
  ['pt-br', 'BR'],
  ['zh-Hant-TW', 'US'],
  ['', 'US'],
])('the language "%s" is of the country %s', (language, country) => {
  // Each row sets its own language, since the stub of an earlier test isn't undone by resetting
  // the mock.
  vi.stubGlobal('navigator', { language });
  expect(rest.countryFromLocale()).toBe(country);
});
