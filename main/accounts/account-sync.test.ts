/*
 * Runs AccountSync against a local HTTP server and a real log file in a new folder. The server
 * notes the names and authorization header of each request in `requests`, and the current `answer`
 * function picks the status from those names. Tests steer a sync through the shared `userId` and
 * `answer`, which are read anew each time, whereas `logPath` is taken when newSync is called. A
 * second newSync on the same path plays the restart, since only the log file links the two.
 */
import { readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { newFolder } from '../../bridge/shared/folder-fixture';
import { AccountSync } from './account-sync';

// Spying keeps the real functions at work, so the log truly reaches the disk, yet lets one test
// make a single read fail.
vi.mock('node:fs', { spy: true });

interface Body {
  contacts?: { display_name: string }[];
  events?: { source_record_id: string }[];
}

let folder: string;
let logPath: string;
let userId: string | null;
let apiUrl: string;
/** What the backend got, and from whom. */
let requests: { names: string[]; token: string }[];
let answer: (names: string[]) => number;

const server = createServer(async (request, response) => {
  let text = '';
  for await (const chunk of request) text += chunk;
  const { contacts = [], events = [] } = JSON.parse(text) as Body;
  const names = [
    ...contacts.map(({ display_name }) => display_name),
    ...events.map(({ source_record_id }) => source_record_id),
  ];
  requests.push({ names, token: request.headers.authorization ?? '' });
  response.writeHead(answer(names)).end('{}');
});

beforeEach(async () => {
  folder = newFolder('sync');
  logPath = join(folder, 'entity-sync-log.jsonl');
  userId = 'ann';
  requests = [];
  answer = () => 200;
  // Port 0 lets the system pick a free port, so apiUrl can be put together only once the server
  // listens.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  apiUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterEach(async () => {
  // Connections that fetch keeps open could otherwise hold back the callback of close.
  await new Promise((resolve) => server.close(resolve).closeAllConnections());
});

/** As after a start of the application. */
const newSync = () =>
  new AccountSync({
    logPath,
    apiUrl,
    getUserId: () => userId,
    getSignIn: async () => (userId ? { userId, token: `token of ${userId}` } : null),
  });

const people = (count: number, name = 'P') =>
  Array.from({ length: count }, (_, index) => ({ name: `${name}${index}` }));
/**
 * Splice empties the list, so each call tells only the requests since the call before.
 */
const sizes = () => requests.splice(0).map(({ names }) => names.length);

test('what one batch meets holds no other up, and waits over a restart', async () => {
  // P100 is the first of the second batch (P100 to P199). Its 500 means later, so that batch stays
  // in the log while the last 50 still go out.
  answer = (names) => (names.includes('P100') ? 500 : 200);
  expect(await newSync().saveContacts(people(250))).toEqual({ saved: 250 });
  expect(sizes()).toEqual([100, 100, 50]);
  answer = () => 200;
  const sync = newSync();
  await sync.flush();
  expect(sizes()).toEqual([100]);
  await sync.flush();
  expect(sizes()).toEqual([]);
  expect(readFileSync(logPath, 'utf8')).toBe('');
});

test('only the contact that the backend refuses is dropped', async () => {
  answer = (names) => (names.includes('P1') ? 422 : 200);
  const sync = newSync();
  await sync.saveContacts(people(3));
  // The refused batch is sent again one by one. P1, refused alone, is then removed from the log,
  // which is why the flush below adds no fifth request.
  expect(requests.map(({ names }) => names.join())).toEqual(['P0,P1,P2', 'P0', 'P1', 'P2']);
  await sync.flush();
  expect(requests).toHaveLength(4);
});

test('what is too large for one request goes in several', async () => {
  // Two contacts at once get 413 and are split; each alone gets 200, so both leave the log.
  answer = (names) => (names.length > 1 ? 413 : 200);
  const sync = newSync();
  await sync.saveContacts(people(2));
  expect(readFileSync(logPath, 'utf8')).toBe('');
});

// A lone contact is dropped on 400 and 422 only. A 413 counts as a refusal just for batches that
// can still be split, so here the contact waits.
test.each([
  [400, 0],
  [422, 0],
  [401, 1],
  [402, 1],
  [404, 1],
  [413, 1],
  [429, 1],
  [503, 1],
])('answered with %i, a contact is sent again: %i', async (status, again) => {
  answer = () => status;
  const sync = newSync();
  await sync.saveContacts(people(1));
  requests = [];
  answer = () => 200;
  // The second flush finds the first at work and returns at once; without that guard the contact
  // could be sent twice.
  await Promise.all([sync.flush(), sync.flush()]);
  expect(requests).toHaveLength(again);
});

test('each user gets only what is theirs; a call counts once it has an outcome', async () => {
  const sync = newSync();
  const call = { runId: 'run', tool: 'exec', timestamp: 0 };
  sync.handleToolCall({ ...call, input: { command: 'leads-query generate' } });
  // Here the outcome comes without the command.
  sync.handleToolCall({ ...call, output: { table_id: 'anns-table' } });
  userId = null;
  sync.handleToolCall({ ...call, output: { table_id: 'nobodys-table' } });
  userId = 'bob';
  await sync.saveContacts({ name: 'Bobs friend' });
  userId = 'ann';
  // Tool calls are only written to the log, and Bob's flush took his entries alone, so Ann's event
  // has waited until now.
  await newSync().flush();
  expect(requests).toEqual([
    { names: ['Bobs friend'], token: 'Bearer token of bob' },
    { names: ['anns-table'], token: 'Bearer token of ann' },
  ]);
});

test.each([
  ['two messages sent at once', ['ada', 'bob']],
  ['messages whose starts are told again', ['ada', 'ada', 'bob']],
  ['messages with a hint before them', [undefined, 'ada', 'bob']],
])('%s are each of the person whom they went to', (_what, starts) => {
  const sync = newSync();
  const call = { runId: 'run', tool: 'exec', timestamp: 0 };
  const command = 'linkedin-query send-message --url';
  // Another run writes to somebody at the same time.
  sync.handleToolCall({ ...call, runId: 'other', input: { command: `${command} cy` } });
  for (const url of starts) {
    // A hint without a command isn't queued. If it were, the first result would take it and each
    // person would move one message on.
    const input = url ? { command: `${command} ${url}` } : { toolCallId: 'call' };
    sync.handleToolCall({ ...call, input });
  }
  // Each result takes the oldest waiting start: 1 goes to ada and 2 to bob. A repeated ada must be
  // queued once, or message 2 would be ada's too.
  for (const message_id of ['1', '2']) sync.handleToolCall({ ...call, output: { message_id } });
  const sent = readFileSync(logPath, 'utf8').trim().split('\n');
  expect(sent.map((line) => JSON.parse(line).data)).toMatchObject([
    { source_record_id: '1', identifiers: [{ value: 'ada' }] },
    { source_record_id: '2', identifiers: [{ value: 'bob' }] },
  ]);
});

test('a damaged log keeps its good lines, one that can’t be written is told as such', async () => {
  userId = null;
  await newSync().saveContacts(people(1));
  // The mask leaves only the permission bits; the log holds personal data, so just its owner may
  // read and write it.
  expect(statSync(logPath).mode & 0o777).toBe(0o600);
  // Only the next read fails. The save must then report failure and leave P0 in the file rather
  // than start a new log over it.
  vi.mocked(readFileSync).mockImplementationOnce(() => {
    throw new Error('EIO: the disk can’t be read');
  });
  expect(await newSync().saveContacts(people(1, 'R'))).toMatchObject({ saved: 0 });
  // A line cut off halfway, as after a crash during a write, must cost neither P0 before it nor Q0
  // after it.
  writeFileSync(logPath, `${readFileSync(logPath, 'utf8')}{"type":"conta`);
  await newSync().saveContacts(people(1, 'Q'));
  userId = 'ann';
  await newSync().flush();
  expect(requests.map(({ names }) => names)).toEqual([['P0', 'Q0']]);

  rmSync(logPath);
  // A plain file where the log's folder should be makes every write fail, whatever the rights of
  // the user running the test.
  writeFileSync(join(folder, 'file'), '');
  logPath = join(folder, 'file', 'log');
  expect(await newSync().saveContacts(people(1))).toEqual({
    saved: 0,
    reason: expect.stringMatching(/ENOTDIR|EEXIST/),
  });
});

test('after a long time without a user the newest contacts are kept', async () => {
  userId = null;
  const sync = newSync();
  await sync.saveContacts(people(5000));
  await sync.saveContacts({ name: 'Newest' });
  userId = 'ann';
  await sync.flush();
  const names = requests.flatMap((request) => request.names);
  // Of 5001 contacts the oldest 1000 are gone: P1000 to P4999 make 4000, and Newest is the last.
  expect([names.length, names[0], names.at(-1)]).toEqual([4001, 'P1000', 'Newest']);
});
