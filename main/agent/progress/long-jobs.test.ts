/*
 * Runs LongJobs through whole searches and column fillings on fake timers, against a backend that
 * is a plain map from path to answer. A test sets what the backend holds, lets time pass so that
 * the polls look, and then checks two logs: `reports` for what the page was sent and `told` for
 * what reached the agent. Tool calls, texts and signals start, continue or end the jobs. All of
 * this state is made anew before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { BackendRefusal } from '../../../bridge/shared/backend-refusal';
import { LongJobs } from './long-jobs';

/**
 * The ids differ in their first digit, so '/datasets/1' in a message is enough to show which
 * dataset it links to.
 */
const table = '10000000-0000-4000-8000-000000000000';
const other = '20000000-0000-4000-8000-000000000000';
const search = { command: 'leads-query generate --query "Banks in Bern"' };
const enrichment = { command: `enrich-query enrich --table-id ${table} --column-name "Mail"` };
const queued = { table_id: table, column_name: 'Mail', rows_queued: 2 };

let backend: Record<string, unknown>;
/**
 * Reports of searches and of columns share this list, so `lastOf` finds the latest of either kind
 * for a conversation.
 */
let reports: Record<string, unknown>[];
let told: [string, string][];
let isAgentAway: boolean;
let jobs: LongJobs;
beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockReturnValue();
  backend = {};
  reports = [];
  told = [];
  isAgentAway = false;
  jobs = new LongJobs({
    send: (_channel, ...[payload]) => void reports.push(payload as Record<string, unknown>),
    read: async (path) => {
      // A path that was not set is refused with 503, which a job outlives until its limit. The 404
      // that `gone` sets ends it as failed.
      if (!(path in backend)) throw new BackendRefusal(503);
      if (backend[path] instanceof Error) throw backend[path];
      // The value may also be a promise. The caller then waits until the test resolves it, which
      // holds a read open for as long as needed.
      return backend[path];
    },
    tell: async (conversationId, message) => {
      if (isAgentAway) return { success: false, error: 'Not connected' };
      told.push([conversationId, message]);
      return { success: true };
    },
    generateRunId: () => 'run',
    datasetLink: (id) => `https://web/datasets/${id}`,
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * Wraps the rows in `rows`, while `rowsStand` uses `leads` and one test a bare array: the three
 * shapes that `extractRowList` takes.
 */
function searchStands(id: string, status: string, found: number) {
  backend[`/lead-tables-v2/${id}/get-dataset-status`] = { table_id: id, found, status };
  backend[`/leads/tables/${id}`] = { rows: [{ data: { Name: 'Alderworks' } }] };
}
const rowsStand = (...rows: object[]) => {
  backend[`/leads/tables/${table}`] = { leads: rows.map((data) => ({ data })) };
};
const startSearch = (conversation: string, table_id: string) =>
  jobs.noteToolCall(conversation, { input: search, output: { table_id } });
const lastOf = (conversation: string) =>
  reports.filter(({ sessionKey }) => sessionKey === conversation).at(-1);
/**
 * The async variant also lets promises settle between timers, so `pass(0)` is enough to get
 * through a first look or a delivery.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

test('two conversations search at once; each hears of its own and gets its results', async () => {
  // There is no answer yet, hence no table id: the report has an empty one until the same search
  // is noted with its output.
  jobs.noteToolCall('a', { input: search });
  expect(lastOf('a')).toMatchObject({ tableId: '', status: 'generating' });
  startSearch('a', table);
  startSearch('b', other);
  searchStands(table, 'generating', 3);
  searchStands(other, 'completed_no_results', 0);
  await pass(2_000);
  expect(lastOf('a')).toMatchObject({ tableId: table, found: 3, ended: undefined });
  expect(lastOf('b')).toMatchObject({ tableId: other, ended: 'finished' });
  searchStands(table, 'completed', 4);
  await pass(2_000);
  expect(lastOf('a')).toMatchObject({ found: 4, ended: 'finished' });
  expect(told).toEqual([
    ['b', expect.stringContaining('No leads matched')],
    ['a', expect.stringMatching(/Found: 4 leads\n[\s\S]*\/datasets\/1[\s\S]*Alderworks/)],
  ]);

  // What still speaks of the search doesn't begin it again; more results do, and the newest are told.
  const before = reports.length;
  jobs.noteText('a', `See https://web/datasets/${table}`);
  jobs.noteToolCall('a', { input: `get-dataset-status ${table}` });
  expect(reports).toHaveLength(before);
  jobs.noteToolCall('a', { input: 'leads-query find-more', output: { table_id: table } });
  expect(lastOf('a')).toMatchObject({ found: 0, status: 'generating' });
  // Asking again for the same table while it is still followed replaces the job: the old one says
  // 'stopped' before the new one sends its first report.
  jobs.noteToolCall('a', { input: 'leads-query find-more', output: { table_id: table } });
  expect(reports.slice(-2).map(({ ended }) => ended)).toEqual(['stopped', undefined]);
  searchStands(table, 'completed', 30);
  // Thirty rows are more than the message holds, so which end of the list was kept shows. The dot
  // closes the number, so that a short one can't match the beginning of a longer one.
  const rows = Array.from({ length: 30 }, (_, at) => ({ data: { Name: `Company ${at}.` } }));
  backend[`/leads/tables/${table}`] = rows;
  await pass(2_000);
  expect(told.at(-1)?.[1]).toContain('Company 29.');
  expect(told.at(-1)?.[1]).not.toContain('Company 4.');
});

// Both conversations follow the same table with a search and a column each, which makes four
// messages. Jobs kept by table alone would lose two of them.
test('two conversations that ask for the same are both told how it ends', async () => {
  rowsStand({ Mail_is_loading: true });
  for (const conversation of ['a', 'b']) {
    startSearch(conversation, table);
    jobs.noteToolCall(conversation, { input: enrichment, output: queued });
  }
  searchStands(table, 'completed', 4);
  rowsStand({ Mail: 'a@b.c' });
  await pass(5_000);
  expect(told.map(([conversation]) => conversation).sort()).toEqual(['a', 'a', 'b', 'b']);
  expect([jobs.isAtWork('a'), jobs.isAtWork('b')]).toEqual([false, false]);
});

test.each([
  ['its end', () => jobs.stop('stopped', 'a'), 'stopped', []],
  ['the end of the connection', () => jobs.stop('disconnected'), 'disconnected', []],
  ['a word of the agent that it is over', () => signal('completed'), 'finished', []],
  ['a dataset that is gone', () => gone(), 'failed', []],
  ['a backend that stays away', () => pass(700_000), 'limit', [['a', expect.any(String)]]],
])('a search has a last word after %s', async (_what, happen, ended, messages) => {
  startSearch('a', table);
  await happen();
  expect(lastOf('a')).toMatchObject({ tableId: table, ended });
  expect(jobs.isAtWork('a')).toBe(false);
  const count = reports.length;
  await pass(10_000);
  expect(reports).toHaveLength(count);
  expect(told).toEqual(messages);
});

test('a stop ends only its own conversation’s search, also while the results are fetched', async () => {
  startSearch('a', table);
  startSearch('b', other);
  searchStands(table, 'completed', 4);
  searchStands(other, 'generating', 1);
  // The promise's executor runs at once and puts its own resolve here. The empty function only
  // gives the variable a value before that.
  let arrive = (_: object) => {};
  backend[`/leads/tables/${table}`] = new Promise((resolve) => (arrive = resolve));
  await pass(2_000);
  // At this point the search has reported its end and waits for its rows. Stopping must still keep
  // the message from the agent, and the link in the text below must not begin the search again.
  jobs.stop('stopped', 'a');
  arrive({ rows: [] });
  jobs.noteText('a', `It is in https://web/datasets/${table}`);
  await pass(2_000);
  expect(jobs.isAtWork('a')).toBe(false);
  expect([told, jobs.isAtWork('b')]).toEqual([[], true]);
});

test('results that are due while the agent is away reach it when it is back, unless stopped', async () => {
  isAgentAway = true;
  startSearch('a', table);
  startSearch('b', other);
  searchStands(table, 'completed', 4);
  searchStands(other, 'completed', 4);
  await pass(60_000);
  jobs.stop('stopped', 'b');
  expect(lastOf('a')).toMatchObject({ found: 4, ended: 'finished' });
  isAgentAway = false;
  jobs.noteConnected();
  // The second call comes while the delivery begun by the first is still under way; the message
  // must arrive once all the same.
  jobs.noteConnected();
  await pass(0);
  expect(told).toEqual([['a', expect.stringContaining('Found: 4 leads')]]);
});

function gone() {
  backend[`/lead-tables-v2/${table}/get-dataset-status`] = new BackendRefusal(404);
  return pass(2_000);
}

function signal(status: string) {
  const ended = status === 'completed' ? ('finished' as const) : undefined;
  const payload = { tableId: table, found: 1, analyzed: 1, completion: 1, status, ended };
  jobs.noteSignal({ channel: 'lead-progress', payload: { ...payload, sessionKey: 'a' } });
}

/**
 * The total of the signal takes the place of `rows_queued`: the test that uses it expects the same
 * outcome as after a command.
 */
function signalColumn(total: number) {
  const progress = { enriched: 0, total, completion: 0, status: 'enriching' };
  const payload = { tableId: table, columnName: 'Mail', ...progress, sessionKey: 'a' };
  jobs.noteSignal({ channel: 'enrich-progress', payload });
}

test('a search without a dataset ends with the answer or with its run', () => {
  jobs.noteToolCall('a', { input: search });
  // The call is answered but holds no table id, so there is nothing to follow and the search
  // fails. The next one never gets an answer and ends with its run.
  jobs.noteToolCall('a', { input: search, output: { error: 'refused' } });
  expect(lastOf('a')).toMatchObject({ tableId: '', ended: 'failed' });
  jobs.noteToolCall('a', { input: search });
  jobs.noteRunEnd('a');
  expect(lastOf('a')).toMatchObject({ tableId: '', ended: 'disconnected' });
});

test('a column is followed until each row is filled', async () => {
  rowsStand({ Mail_is_loading: true }, { Mail_is_loading: true });
  jobs.noteToolCall('a', { input: enrichment, output: queued });
  await pass(0);
  expect(lastOf('a')).toMatchObject({ columnName: 'Mail', enriched: 0, total: 2 });
  // A null cell counts as filled, because the key is there: the row was looked up and nothing was
  // found. So 2 of 2 rows are done, while the message speaks of 1 with a value.
  rowsStand({ Mail: 'a@b.c' }, { Mail: null });
  await pass(5_000);
  expect(lastOf('a')).toMatchObject({ enriched: 2, completion: 100, ended: 'finished' });
  expect(told).toEqual([
    ['a', expect.stringMatching(/column "Mail"[\s\S]*found for 1 of the rows/)],
  ]);
});

// Zero is a known number here, not a missing one, so the filled row must not be taken for progress
// of this job.
test('a column of which no row is left to look up is not followed', async () => {
  rowsStand({ Mail: 'a@b.c' });
  jobs.noteToolCall('a', { input: enrichment, output: { ...queued, rows_queued: 0 } });
  await pass(5_000);
  expect(told).toEqual([]);
});

test('a column is known by the command where the answer is silent about it', () => {
  // The output has neither a column name nor a row count, so the command itself must show that
  // this is an enrichment, and its quoted option gives the name with the space in it.
  const command = `node "$TINDRAL_ENRICH_CLI" enrich --table-id ${table} --column-name 'Work mail'`;
  jobs.noteToolCall('a', { input: { command }, output: `{"table_id":"${table}"}` });
  expect(lastOf('a')).toMatchObject({ columnName: 'Work mail' });
});

test('a column that the backend is still at is never called finished', async () => {
  // Two rows are asked for. The loading one comes first, then the empty one, and the row filled
  // before is left out: 0 of 2. As long as a row is loading, looks without news don't end the job,
  // so only the limit does.
  rowsStand({ Mail: 'a@b.c' }, { Mail_is_loading: true }, {});
  jobs.noteToolCall('a', { input: enrichment, output: queued });
  await pass(60_000);
  expect(lastOf('a')).toMatchObject({ enriched: 0, total: 2, ended: undefined });
  await pass(300_000);
  expect(lastOf('a')).toMatchObject({ enriched: 0, ended: 'limit' });
  expect(told).toEqual([['a', expect.stringContaining('still being filled (2 rows')]]);
});

test.each([
  ['a command', () => jobs.noteToolCall('a', { input: enrichment, output: queued })],
  ['a progress signal', () => signalColumn(2)],
])(
  'a column known by %s that fills no further is over, and counts only its rows',
  async (_what, begin) => {
    // No row is ever seen loading. By the third look nothing has changed twice in a row, so the
    // filled row is taken as one of the two asked for, next to one empty row: 1 of 2, stalled.
    rowsStand({ Mail: 'a@b.c' }, {}, {});
    begin();
    await pass(10_000);
    expect(lastOf('a')).toMatchObject({ enriched: 1, total: 2, ended: 'stalled' });
    expect(told).toEqual([['a', expect.stringContaining('stalled (1 rows had no')]]);
  },
);

test('a column that is filled for some rows only speaks of those, also when others follow', async () => {
  const [first, second, third] = ['Ada', 'Bob', 'Cy'].map((Name) => ({ Name, Mail: 'x' }));
  const loading = { Mail_is_loading: true };
  rowsStand(loading, { Name: 'Bob' }, { Name: 'Cy' });
  jobs.noteToolCall('a', { input: enrichment, output: { ...queued, rows_queued: 1 } });
  await pass(0);
  rowsStand(first!, { Name: 'Bob' }, { Name: 'Cy' });
  await pass(5_000);
  expect(lastOf('a')).toMatchObject({ enriched: 1, total: 1, ended: 'finished' });
  expect(told).toEqual([['a', expect.not.stringContaining('Bob')]]);

  // One of the others is filled before anybody looks.
  rowsStand(first!, second!, loading);
  jobs.noteToolCall('a', { input: enrichment, output: queued });
  await pass(0);
  expect(lastOf('a')).toMatchObject({ enriched: 1, total: 2 });
  rowsStand(first!, second!, third!);
  await pass(5_000);
  expect(told[1]).toEqual(['a', expect.stringMatching(/2\/2 rows[\s\S]*Bob[\s\S]*Cy/)]);
  expect(told[1]?.[1]).not.toContain('Ada');
});

// Each string is the column at one look, a sign per row: x is filled, ~ is loading, a dot is
// empty. The number before the looks is how many rows were asked for, the one after them how many
// of those end up filled.
test.each([
  ['each has its turn', 3, ['xx~..', 'xxx..', 'xxxxx'], 3, 'finished'],
  ['each has its turn, one stays open', 3, ['xx~..', 'xxx~.', 'xxxx.'], 2, 'stalled'],
  ['nothing happens at first', 2, ['...', '...', '...', '...', 'xx.'], 2, 'finished'],
  ['one was filled before the first look', 2, ['xxx~.', 'xxxx.'], 2, 'finished'],
])('of a column that was begun earlier, %s', async (_what, rows_queued, looks, enriched, ended) => {
  const cells: Record<string, object> = { x: { Mail: 'a@b.c' }, '~': { Mail_is_loading: true } };
  jobs.noteToolCall('a', { input: enrichment, output: { ...queued, rows_queued } });
  for (const rows of looks) {
    // Checked before each new state, so a job that ends too early fails here and not only at the
    // end.
    expect(lastOf('a')?.ended).toBeUndefined();
    rowsStand(...[...rows].map((row) => cells[row] ?? {}));
    await pass(5_000);
  }
  // Leaves time for the looks without news after which a column counts as over.
  await pass(15_000);
  expect(lastOf('a')).toMatchObject({ enriched, total: rows_queued, ended });
});
