/*
 * Drives the local services over real HTTP, as a client would. Before each test they start on a
 * data folder of their own and the demo user signs in; the token from that goes along with the
 * later requests. `services`, `token` and `dataDir` are shared by the helpers, so a test that
 * restarts the services or signs in again must put the new values there. Most tests go through
 * `call`, which unwraps the answer, and turn to `send` where the status or the raw text matters.
 */
import { once } from 'node:events';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { get } from 'node:http';
import { join } from 'node:path';
import { strToU8, zipSync } from 'fflate';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { newFolder } from '../../bridge/shared/folder-fixture';
import { DEMO_USER, type Services, type ServicesOptions, startServices } from './index';

let services: Services;
let token: string;
let dataDir: string;

async function start(options: ServicesOptions = {}) {
  // Without delays a table is full and a mail is sent by the time a test looks; `options` comes
  // last so that a test can slow things down again. The folder stays the same from one start to
  // the next within a test, which is what makes a restart find its data.
  services = await startServices({ dataDir, leadFillMs: 0, mailPaceMs: 0, ...options });
}

beforeEach(async () => {
  dataDir = newFolder('services');
  await start();
  token = (await signIn()).access_token;
});
afterEach(async () => {
  // Closes whichever instance `services` holds at the end, not necessarily the one that
  // `beforeEach` started.
  await services.close();
});

async function signIn() {
  // Doesn't go through `send`, which needs the token that is only being fetched here, and speaks
  // to the sign-in address with the public key instead.
  const reply = await fetch(`${services.supabaseUrl}/auth/v1/token?grant_type=password`, {
    method: 'POST',
    headers: { apikey: services.anonKey, 'content-type': 'application/json' },
    body: JSON.stringify(DEMO_USER),
  });
  return reply.json();
}

function send(method: string, path: string, body?: unknown) {
  return fetch(services.apiUrl + path, {
    method,
    headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
    body: body === undefined ? undefined : JSON.stringify(body),
  });
}

// biome-ignore lint/suspicious/noExplicitAny: each answer has its own shape
async function call(method: string, path: string, body?: unknown): Promise<any> {
  const reply = await (await send(method, path, body)).json();
  // Goes by the envelope and not by the status, since a failure can also come with a 200. The
  // thrown message is the server's own, so a test can expect a refusal by its words.
  if (!reply.success) throw new Error(reply.error);
  return reply.data;
}

test('health needs no token; an unknown route is a 404 in the envelope', async () => {
  const health = await fetch(`${services.apiUrl}/health/`);
  expect(await health.json()).toEqual({ success: true, data: { status: 'healthy' } });
  const unknown = await send('GET', '/nothing/here');
  expect(unknown.status).toBe(404);
  expect(await unknown.json()).toMatchObject({ success: false, error: expect.any(String) });
});

test('odd addresses are answered, and foreign host names refused', async () => {
  const { port } = new URL(services.apiUrl);
  const statusOf = async (path: string, host: string) => {
    // `get` connects to this machine whatever the `host` header says, so a foreign name can be
    // tried without having to resolve.
    const [answer] = await once(get({ port, path, headers: { host } }), 'response');
    // `resume` discards the body so that the connection is freed, and returns the answer itself,
    // whose status is then read.
    return answer.resume().statusCode;
  };
  expect(await statusOf('//', `127.0.0.1:${port}`)).toBe(404);
  expect(await statusOf('/api/v1/health/', `evil.example:${port}`)).toBe(403);
});

test('data survives a restart, and a fresh start forgets it but spares what isn’t ours', async () => {
  await call('PUT', '/users/profile', { display_name: 'Kept' });
  const name = async () => (await call('GET', '/users/profile/complete')).profile.display_name;
  writeFileSync(join(dataDir, 'notes.txt'), 'mine');
  await services.close();
  // Read after closing, when everything is on disk: the demo user's password must not be in any of
  // the files.
  const files = readdirSync(dataDir).map((file) => readFileSync(join(dataDir, file), 'utf8'));
  expect(files.join()).not.toContain(DEMO_USER.password);

  await start();
  // Still uses the token from before the restart, so this shows that sessions are kept as well as
  // the profile.
  expect(await name()).toBe('Kept');
  await services.close();

  await start({ fresh: true });
  // A fresh start forgets sessions too; the old token is refused until the user signs in again.
  expect((await send('GET', '/users/profile')).status).toBe(401);
  token = (await signIn()).access_token;
  expect(await name()).toBe(`${DEMO_USER.firstName} ${DEMO_USER.lastName}`);
  expect(readFileSync(join(dataDir, 'notes.txt'), 'utf8')).toBe('mine');
});

test('accounts: resolving finds by any spelling, events are recorded once', async () => {
  const wanted = { identifier_type: 'email', identifier_value: 'New@Firm.example' };
  const about = { entity_type: 'person', display_name: 'New Person' };
  const { entity } = await call('POST', '/accounts/resolve', { ...wanted, ...about });
  // Differs from the first spelling in its capitals and a trailing space, neither of which may
  // make a second account.
  const again = { ...wanted, identifier_value: 'new@firm.example ' };
  expect((await call('POST', '/accounts/resolve', { ...again, ...about })).entity.id).toBe(
    entity.id,
  );

  const event = {
    event_type: 'note',
    source_system: 'manual',
    source_record_id: 'note-1',
    payload: { notes: 'Called' },
    identifiers: [{ type: 'email', value: 'new@firm.example' }],
  };
  const other = { ...event, source_record_id: 'note-2', event_type: 'phone_call' };
  await call('POST', '/accounts/events/batch', { events: [event] });
  const second = await call('POST', '/accounts/events/batch', { events: [event, other] });
  // What counts as the same event is its source system and record id: "manual:note-1" is known
  // from the first batch, "manual:note-2" is new.
  expect(second).toEqual({ accepted: 1, duplicates: 1, unmatched: 0 });

  // One entry per page, so the two events take two pages and the second has no cursor to follow.
  const timeline = `/accounts/entities/${entity.id}/timeline?limit=1`;
  const first = await call('GET', timeline);
  const rest = await call('GET', `${timeline}&cursor=${first.next_cursor}`);
  const types = [...first.activities, ...rest.activities].map((one) => one.activity_type);
  expect(types.sort()).toEqual(['note', 'phone_call']);
  expect(rest.next_cursor).toBeNull();

  const before = await call('GET', '/accounts/entities/counts');
  await call('PATCH', `/accounts/entities/${entity.id}`, { confidence_state: 'suppressed' });
  const after = await call('GET', '/accounts/entities/counts');
  // Archiving takes the account out of the total and out of its type, and leaves the other counts
  // alone.
  expect(after).toEqual({ ...before, all: before.all - 1, person: before.person - 1 });
});

test('accounts: an identifier that goes takes its copy along, an archived account comes back', async () => {
  const person = { entity_type: 'person', display_name: 'Two Mails' };
  const email = (identifier_value: string) => ({ identifier_type: 'email', identifier_value });
  const resolve = () =>
    call('POST', '/accounts/resolve', { ...person, ...email('first@two.example') });
  const { entity } = await resolve();
  const path = `/accounts/entities/${entity.id}`;
  await call('POST', `${path}/identifiers`, email('second@two.example'));
  // The first address was both the primary one and the copy in `attributes`; with it gone, the
  // second must take over both roles.
  await call('DELETE', `${path}/identifiers/${entity.identifiers[0].id}`);
  expect(await call('GET', path)).toMatchObject({
    attributes: { email: 'second@two.example' },
    identifiers: [{ identifier_value: 'second@two.example', is_primary: true }],
  });
  // Puts the first address back, so that `resolve` below finds this account by it and revives it
  // instead of adding another.
  await call('POST', `${path}/identifiers`, email('first@two.example'));

  await call('PATCH', path, { confidence_state: 'suppressed' });
  expect(await resolve()).toMatchObject({
    created: false,
    entity: { id: entity.id, confidence_state: 'resolved' },
  });
});

test('accounts: an archived account gives its address to the one that is in use', async () => {
  const email = { identifier_type: 'email', identifier_value: 'moved@two.example' };
  const about = { entity_type: 'person', display_name: 'Old Entry' };
  const old = (await call('POST', '/accounts/resolve', { ...about, ...email })).entity;
  const current = await call('POST', '/accounts/entities', { ...about, display_name: 'In Use' });
  const add = () => call('POST', `/accounts/entities/${current.id}/identifiers`, email);
  // An address has one owner. As long as that account is in use the request fails and names it;
  // once it is archived, the same request moves the address over.
  await expect(add()).rejects.toThrow('already belongs to Old Entry');
  await call('PATCH', `/accounts/entities/${old.id}`, { confidence_state: 'suppressed' });
  await add();
  const { entity } = await call('POST', '/accounts/resolve', { ...about, ...email });
  expect(entity.id).toBe(current.id);
});

test('accounts: imported colleagues stay two people, and a search is told on all it found', async () => {
  const contact = (name: string) => ({
    entity_type: 'person',
    display_name: name,
    confidence_state: 'provisional',
    identifiers: [
      { type: 'email', value: `${name.toLowerCase()}@one.example` },
      { type: 'domain', value: 'one.example' },
    ],
  });
  // Ann and Bob share a domain, which doesn't identify a person, so they stay apart. The second
  // Ann has the first one's e-mail and is merged: three contacts make two accounts.
  const body = { source: 'openclaw', contacts: [contact('Ann'), contact('Bob'), contact('Ann')] };
  expect(await call('POST', '/accounts/import', body)).toEqual({ imported_count: 2, total: 3 });

  const [dataset] = (await call('GET', '/lead-tables-v2/datasets')).datasets;
  const found = {
    event_type: 'lead_discovered',
    source_system: 'research',
    source_record_id: dataset.id,
    payload: { input: { query: 'bakers' }, output: { table_id: dataset.id }, runId: 'run-1' },
    identifiers: [],
  };
  // The event names no account and has no identifiers. It is accepted because its payload has a
  // `runId` and a table id, so it is recorded for the table; without those it would be unmatched.
  expect(await call('POST', '/accounts/events/batch', { events: [found] })).toMatchObject({
    accepted: 1,
  });
});

test('LinkedIn’s export brings connections in, once each, and they can be found and removed', async () => {
  // Has what a reader must cope with: notes ahead of the header, doubled quotes, a comma within a
  // company's name, and people without a link, an address or both.
  const csv = [
    'Notes:',
    '"When exporting, you may miss, ""some"" addresses."',
    '',
    'First Name,Last Name,URL,Email Address,Company,Position,Connected On',
    'Ada,Byron,https://www.linkedin.com/in/ada,,"Engines, Ltd",Analyst,05 Mar 2024',
    'Zoë,,,zoe@example.com,,,06 Mar 2024',
    'Lin,Hidden,,,Mills,,07 Mar 2024',
  ].join('\n');
  // Level 0 stores the text uncompressed, so that a name can be found among the archive's bytes
  // and altered below.
  const archive = zipSync({ 'Export/Connections.csv': strToU8(csv) }, { level: 0 });
  const upload = async () => {
    const form = new FormData();
    form.append('file', new Blob([new Uint8Array(archive)]), 'export.zip');
    // No content type here: `fetch` sets it for a form, with the boundary that separates its
    // parts.
    const headers = { authorization: `Bearer ${token}` };
    const url = `${services.apiUrl}/user-network/import`;
    const answer = await (await fetch(url, { method: 'POST', headers, body: form })).json();
    return answer.data ?? answer;
  };
  const { total_connections } = await call('GET', '/user-network/stats');
  const letter = Buffer.from(archive).indexOf('Byron');
  // Flips the lowest bit, turning "B" into "C", so the content no longer matches the archive's
  // checksum. Flipping it again restores the byte for the real import.
  archive[letter]! ^= 1;
  expect(JSON.stringify(await upload())).toContain('archive is damaged');
  archive[letter]! ^= 1;
  expect(await upload()).toEqual({ imported_count: 3, skipped_count: 0 });
  expect(await upload()).toEqual({ imported_count: 0, skipped_count: 3 });

  // The plus signs stand for spaces: one word is in the company and the other in the first name,
  // in neither field's order.
  const found = await call('GET', '/user-network/connections?search=engines+ada');
  const company = 'Engines, Ltd';
  expect(found).toMatchObject({ total: 1, connections: [{ company, connected_on: '2024-03-05' }] });
  await call('DELETE', `/user-network/connections/${found.connections[0].id}`);
  // Three came in and one was removed; the count from before is added because the demo user may
  // have connections already.
  expect(await call('GET', '/user-network/stats')).toMatchObject({
    total_connections: total_connections + 2,
  });
  // Lin came with neither a link nor an address, yet is to be found among the accounts by name.
  expect(await call('GET', '/accounts/search?q=lin+hidden')).toMatchObject({ total_count: 1 });
});

test('a lead table fills, takes more rows and has a column looked up', async () => {
  const request = {
    search_query: 'Find 12 CTOs at fintech scale-ups',
    table_type: 'people',
    row_count: 12,
  };
  const { table_id } = await call('POST', '/lead-tables-v2/generate-enhanced-v2', request);
  const status = () => call('GET', `/lead-tables-v2/${table_id}/get-dataset-status`);
  expect(await status()).toMatchObject({
    table_id,
    status: 'completed',
    found: 12,
    completion: 100,
  });
  await call('POST', `/lead-tables-v2/${table_id}/find-more-results`, { count: 3 });
  await call('POST', `/lead-tables/${table_id}/columns`, { name: 'Email', column_type: 'text' });
  const column = { column_name: 'Email', row_limit: 'all' };
  await call('POST', `/lead-tables-v2/${table_id}/enrich-column-v2`, column);

  const { rows } = await call('GET', `/leads/tables/${table_id}`);
  // Twelve rows from the first request and three from the second.
  expect(rows).toHaveLength(15);
  expect(rows[0].data.Email).toContain('@');
  // Asks for five rows from the thirteenth on, of which only three are left; the total still
  // counts all 15. Three rows also mean one known person below.
  const dataset = await call('GET', `/lead-tables-v2/${table_id}?row_limit=5&row_offset=12`);
  expect(dataset.pagination.total_rows).toBe(15);
  expect(dataset.rows.map((row: { id: string }) => row.id)).toEqual(
    rows.slice(12).map((row: { id: string }) => row.id),
  );
  // Each lead is an account, and every third one is somebody the user knows.
  expect(await call('GET', `/accounts/entities/${dataset.rows[0].entity_id}`)).toMatchObject({
    display_name: rows[12].data.Name,
  });
  expect(Object.values(dataset.connections)).toHaveLength(1);
});

async function importFile(csv: Uint8Array<ArrayBuffer>): Promise<string> {
  const form = new FormData();
  form.append('file', new Blob([csv], { type: 'text/csv' }), 'leads.csv');
  const uploaded = await fetch(`${services.apiUrl}/lead-tables-v2/upload-dataset-csv`, {
    method: 'POST',
    headers: { authorization: `Bearer ${token}` },
    body: form,
  });
  // The upload only hands out an id; the table is made by the second request, which passes that id
  // on as `upload_id`.
  const upload_id = (await uploaded.json()).data.import_id;
  const request = { table_type: 'people', upload_id, title: 'Mine' };
  return (await call('POST', '/lead-tables-v2/generate-enhanced-v2', request)).table_id;
}

test('a file becomes a table with its own columns, whose empty cells alone are looked up', async () => {
  // Mixes line ends, has a comma within quotes and two columns of the same name, and is encoded as
  // Latin-1 below, where "Ç" is a single byte that isn't valid UTF-8 here.
  const text =
    'Name,Website,E-mail,E-mail\r"Çelik, Ltd",https://celik.example,ask@celik.example,\r\nOak,,,o@k\r\n';
  const table_id = await importFile(Buffer.from(text, 'latin1'));
  const column = { column_name: 'E-mail', row_limit: 'all' };
  const enriched = await call('POST', `/lead-tables-v2/${table_id}/enrich-column-v2`, column);
  // Only Oak's first e-mail cell is empty. Its "o@k" belongs to the second column, which is
  // renamed "E-mail 2" and must stay as it is.
  expect(enriched.rows_queued).toBe(1);
  const { rows } = await call('GET', `/leads/tables/${table_id}`);
  expect(rows.map((row: { data: unknown }) => row.data)).toEqual([
    {
      Name: 'Çelik, Ltd',
      Website: 'https://celik.example',
      'E-mail': 'ask@celik.example',
      'E-mail 2': null,
    },
    { Name: 'Oak', Website: null, 'E-mail': 'hello@oak.example', 'E-mail 2': 'o@k' },
  ]);
  const more = await send('POST', `/lead-tables-v2/${table_id}/find-more-results`, { count: 1 });
  expect(await more.text()).toContain('This dataset came from a file');
});

test('people of a file have both their names, in a campaign and as accounts', async () => {
  // Semicolons separate the cells, and the names are under German headers. The mapping below
  // passes on the first name alone, so the last name has to come from the file's own column.
  const csv = 'Vorname;Nachname;Email\nJürgen;Groß;jg@file.example\n';
  const lead_table_id = await importFile(Buffer.from(csv));
  const content = { email_subject: 'Hi', email_body: '<p>Hi {{first_name}}</p>' };
  const { id } = await call('POST', '/campaigns/', { name: 'Try', channel: 'email', ...content });
  await call('POST', `/campaigns/${id}/recipients/enroll-from-dataset`, {
    lead_table_id,
    email_column: 'Email',
    variable_mapping: { first_name: 'Vorname' },
  });
  await call('POST', `/campaigns/${id}/execute`, {});
  // Comes without a `display_name`, which has to be put together from the two names.
  const contact = { first_name: 'Ida', last_name: 'Voß', identifiers: [] };
  await call('POST', '/accounts/import', { contacts: [contact] });
  const search = async (query: string) =>
    (await call('GET', `/accounts/search?q=${query}`)).entities[0];
  expect(await search('jg@file')).toMatchObject({
    display_name: 'Jürgen Groß',
    last_name: 'Groß',
  });
  expect(await search('Ida')).toMatchObject({ display_name: 'Ida Voß' });
});

test('while it fills, a table says that it is generating and its cells that they load', async () => {
  await services.close();
  // An hour per fill, so nothing is finished while the test looks. The first instance is closed
  // beforehand because both use the same folder, and the token stays valid across the restart.
  await start({ leadFillMs: 3_600_000 });
  const request = { search_query: 'Logistics companies', row_count: 4 };
  const { table_id } = await call('POST', '/lead-tables-v2/generate-enhanced-v2', request);
  const status = await call('GET', `/lead-tables-v2/${table_id}/get-dataset-status`);
  expect(status).toMatchObject({ status: 'generating', found: 0, completion: 0 });

  // Takes a table of the demo data, since the new one has no rows yet whose cells could be
  // loading.
  const [demo] = (await call('GET', '/lead-tables-v2/datasets?q=revops')).datasets;
  await call('POST', `/lead-tables/${demo.id}/columns`, { name: 'Phone' });
  await call('POST', `/lead-tables-v2/${demo.id}/enrich-column-v2`, { column_name: 'Phone' });
  const { data } = (await call('GET', `/leads/tables/${demo.id}`)).rows[0];
  expect(data).toMatchObject({ Phone_is_loading: true });
  // A loading cell has its flag but no value, not even null, which is what an empty cell holds.
  expect(data).not.toHaveProperty('Phone');
});

test('faults strike the requests they name, as often as they say', async () => {
  const { faults } = services;
  const seen = async () => {
    const reply = await send('GET', '/users/profile');
    // Sixteen characters are enough to tell the kinds of answer apart: the envelope with true or
    // false, another JSON shape, or a page of HTML.
    return [reply.status, (await reply.text()).slice(0, 16)];
  };
  const fine = [200, '{"success":true,'];
  const cases = [
    ['unauthorized', [401, '{"success":false']],
    ['failure', [200, '{"success":false']],
    ['server-error', [500, '{"success":false']],
    ['turned-away', [429, '{"detail":"Refus']],
    ['not-json', [200, '<html><body>Down']],
  ] as const;
  for (const [kind, answer] of cases) {
    faults.add({ kind, path: '/api/v1/users/*', count: 1 });
    // This path doesn't match the fault's pattern, so it is answered normally and doesn't use up
    // the single strike that `seen` is about to meet.
    expect((await send('GET', '/feature-access/status')).status).toBe(200);
    expect(await seen()).toEqual(answer);
    expect(await seen()).toEqual(fine);
  }

  // Faults can also be set over HTTP, from outside the process; this request carries no token.
  const asked = await fetch(`${services.webUrl}/_faults`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ kind: 'no-answer', path: '/api/v1/users/*' }),
  });
  expect(asked.status).toBe(200);
  // Not awaited, as no answer will come. The `catch` is attached at once, so that the request's
  // failure on closing becomes a value to compare.
  const silent = send('GET', '/users/profile').catch(() => 'cut off');
  expect((await send('GET', '/feature-access/status')).status).toBe(200);
  await services.close();
  expect(await silent).toBe('cut off');
  // Leaves a running instance for `afterEach` to close.
  await start();
});
