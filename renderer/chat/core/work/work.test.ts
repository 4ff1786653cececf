/*
 * Plays whole conversations through a window with a fake main process and checks which projects
 * the chat core makes of them. A test sends a request with `chat.send`, then feeds in the other
 * side by hand: `main.says` for the agent's text and results, `main.emit` for tool calls and the
 * progress of jobs. A run id ties text and tool calls together, and the session key ties them to a
 * conversation. The outcome is read from `chat.projects`, mostly through `work`. Tests of a reload
 * hand one `FakeStorage` to several windows in turn.
 */
import { expect, test } from 'vitest';
import { byHand } from '../../../../bridge/routines';
import { FakeStorage, settled, TestWindow } from '../window-fixture';
import { hasTaskToolCalls, isTaskStartMessage } from './detect';
import type { ProjectAction } from './projects';
import { extractProgress, nameProject } from './wording';
import { actionHistory, workOf } from './work';

// The request gives the name as long as it says what is to be done. "ok do it" does not, so the
// name comes from the count in the agent's text: "Made 12 connection requests so far" becomes
// "Process 12 connections".
test.each([
  ['please find 20 CTOs at fintech startups in Berlin', 'Find 20 CTOs'],
  ['target audience analysis for Q3', 'Target audience analysis for Q3'],
  ['November numbers for the board, please', 'November numbers for the board, please'],
  ['ok do it', 'Process 12 connections'],
  ['Research Acme on LinkedIn', 'Research Acme on LinkedIn'],
])('%j is named %j', (request, name) => {
  const text = 'Sending 12 connection requests so far';
  expect(nameProject(request, text.replace('Sending', 'Made'), 'campaign', [])).toBe(name);
});

// The last count in a text wins, here 7 of 10 over 3 of 10. A date or "24/7" is no progress though
// it has the form of one, and neither is a total of 0.
test.each([
  ['Processed 3 of 10. Processed 7 of 10.', { current: 7, total: 10 }],
  ['On 12/24/2029, as 24/7 support', undefined],
  ['0 of 0 rows', undefined],
])('%j has come so far: %j', (text, progress) => {
  expect(extractProgress(text)).toEqual(progress);
});

// What a tool is used for decides, not its name alone: `exec` counts with `curl` but not with
// `ls`. A single web search is too little, while two reads in a row are enough.
test.each([
  [[{ tool: 'web_search', input: { query: 'https://acme.com' } }], false],
  [[{ tool: 'exec', input: { command: 'curl https://acme.com' } }], true],
  [[{ tool: 'exec', input: { command: 'ls' } }], false],
  [[{ tool: 'read' }, { tool: 'read' }], true],
  [[{ tool: 'browser' }], true],
])('%j is work: %j', (toolCalls, isWork) => {
  expect(hasTaskToolCalls(toolCalls)).toBe(isWork);
});

// Both texts speak of research and hold numbers, but only "3 of 10" tells of work that has begun.
test.each([
  ['Their research desk answers 24/7, says the notice of 12/24/2029.', false],
  ['Research: 3 of 10 companies so far.', true],
])('%s – is work: %s', (text, isWork) => {
  expect(isTaskStartMessage(text, [])).toBe(isWork);
});

/**
 * Tests pick the status by its place, as `[0]?.[1]`, so the order of the three has to stay.
 */
const work = ({ chat }: TestWindow) =>
  chat.projects.all.value.map(({ name, status, currentAction }) => [name, status, currentAction]);

/**
 * At 27 characters it is longer than the 20 that give a project in the test of "said enough"
 * below. A shorter text could leave the tests that use it without any project.
 */
const LOOKING = 'I am having a look at Acme.';

/**
 * Leaves one project running: the run has spoken and used the browser, but no result has come.
 * Whoever opens a second window on the same storage passes another run id, so that its run is not
 * mixed up with the first.
 */
async function atWork(storage?: FakeStorage, runId = 'run-1') {
  const window = await TestWindow.connected(storage);
  await window.chat.send('Find five leads for me');
  window.main.says(window.open, runId, LOOKING);
  const call = { runId, sessionKey: window.open, timestamp: 1, tool: 'browser' };
  window.main.emit('agent:tool-call', { ...call, input: { url: 'https://acme.com' } });
  return window;
}

test('a request that leads to work is one project, through its run and the search after it', async () => {
  const window = await TestWindow.connected();
  const { chat, main, open } = window;
  await chat.send('Find five leads for me');
  const call = { runId: 'run-1', sessionKey: open, timestamp: 1, tool: 'web_search' };
  // The call comes first with its input and then with its output. Counted as two searches, it
  // could pass for work before the lead search has begun.
  main.emit('agent:tool-call', { ...call, input: { query: 'leads' } });
  // Told again with its output, the search is still one search, and no work by itself.
  main.emit('agent:tool-call', { ...call, output: 'Acme' });
  expect(work(window)).toEqual([]);

  // A search begins without a `tableId`. The later report for table "t" has to be taken for the
  // same search, or the first one would stay at work for good.
  const search = { tableId: '', found: 0, analyzed: 0, completion: 0, sessionKey: open };
  main.emit('lead-progress', { ...search, status: 'generating' });
  main.says(open, 'run-1', 'I have started the search.', { type: 'result' });
  main.runs();
  const found = { ...search, tableId: 't', found: 3, analyzed: 9, completion: 40 };
  main.emit('lead-progress', { ...found, status: 'generating' });
  const name = 'Find five leads for me';
  // The run has already given its result, yet the project is still running, because the search it
  // started goes on.
  expect(work(window)).toEqual([[name, 'running', 'Searching: 3 found · 9 analyzed']]);

  main.emit('lead-progress', { ...found, status: 'completed', ended: 'finished' });
  // This answer speaks of "5 of 5" and of research, but has to stay part of the finished project
  // and not open a second one.
  main.says(open, 'run-2', 'Here are 5 of 5 leads of your research.', { type: 'result' });
  expect(work(window)).toEqual([[name, 'completed', 'Lead search completed']]);

  // More for the same dataset, while the end of the first search still stands there.
  main.emit('lead-progress', { ...search, status: 'generating' });
  // The search without a table must find its way to "t" although an ended search is already kept
  // there. Otherwise a job would be left at work.
  main.emit('lead-progress', { ...found, status: 'completed', ended: 'finished' });
  expect(chat.jobs.atWork()).toEqual([]);

  // While a column is still filled, the end of a search is not that of the work.
  const column = { tableId: 't', columnName: 'Mail', enriched: 0, total: 5, completion: 0 };
  main.emit('enrich-progress', { ...column, status: 'enriching', sessionKey: open });
  main.emit('lead-progress', { ...search, status: 'generating' });
  main.emit('lead-progress', { ...found, status: 'completed', ended: 'finished' });
  expect(work(window)[0]?.[1]).toBe('running');
});

// The id of a job is made of its kind, its table and, when enriching, its column. Reports with the
// same id update one job, while different ids run side by side.
test('jobs that begin while others run take none of these away', async () => {
  const { chat, main, open } = await TestWindow.connected();
  const ids = () => chat.jobs.of(open).map(({ id }) => id);
  const column = { tableId: 't', enriched: 0, total: 0, completion: 0, sessionKey: open };
  const enriching = { ...column, status: 'enriching' };
  for (const columnName of ['Mail', 'Phone'])
    main.emit('enrich-progress', { ...enriching, columnName });
  // "Mail" reports again, now with a total of 5: still two jobs, in the order in which they began.
  main.emit('enrich-progress', { ...enriching, columnName: 'Mail', total: 5 });
  expect(ids()).toEqual(['enrich t Mail', 'enrich t Phone']);

  const search = { found: 0, analyzed: 0, completion: 0, status: 'generating', sessionKey: open };
  // With "a" running, a search without a table is a second job, and the next report of "a" must
  // not swallow it. Only the new table "b" takes its place, so "lead " turns into "lead b".
  for (const tableId of ['a', '', 'a']) main.emit('lead-progress', { ...search, tableId });
  expect(ids().slice(2)).toEqual(['lead a', 'lead ']);
  main.emit('lead-progress', { ...search, tableId: 'b' });
  expect(ids().slice(2)).toEqual(['lead a', 'lead b']);
});

test('what was done lately, without steps in the browser and those that only the machine understands', async () => {
  const window = await atWork();
  const { main, open, chat } = window;
  const call = { runId: 'run-1', sessionKey: open, timestamp: 1, tool: 'exec' };
  // "ls export" holds a word that `actionHistory` looks for and still must not be listed: there, a
  // description that begins with $ is emptied before the match.
  const commands = [
    'ls export',
    'node enrich-query.mjs enrich --column-name Mail',
    'node campaigns-query.mjs start 1',
  ];
  for (const command of commands) main.emit('agent:tool-call', { ...call, input: { command } });
  // The three commands share one timestamp, so their order by time says nothing. Sorting by text
  // keeps the comparison steady. The set of conversations at work may be empty, as it bears on the
  // status only.
  const steps = () =>
    actionHistory(chat.projects.all.value.map((one) => workOf(one, new Set())))
      .map(({ description }) => description)
      .sort();
  expect(steps()).toEqual(['Enriching data', 'Starting the campaign']);

  // What was refused was not done, until it is tried again.
  const start = { ...call, input: { command: commands[2] } };
  const refused = { error: 'Nothing was sent.' };
  // An output without input belongs to the call made last, here the start of the campaign. The
  // step of enriching before it is untouched.
  main.emit('agent:tool-call', { ...call, timestamp: 2, output: refused });
  expect(steps()).toEqual(['Enriching data']);
  main.emit('agent:tool-call', { ...start, timestamp: 3 });
  main.emit('agent:tool-call', { ...start, timestamp: 4, output: '{"started":"CFOs"}' });
  expect(steps()).toEqual(['Enriching data', 'Starting the campaign']);
  // It stays done when the next one is refused.
  main.emit('agent:tool-call', { ...start, timestamp: 5 });
  main.emit('agent:tool-call', { ...start, timestamp: 6, output: refused });
  expect(steps()).toEqual(['Enriching data', 'Starting the campaign']);
});

test('work is there once the agent has said enough of it, with what it did before', async () => {
  const window = await TestWindow.connected();
  const { chat, main, open } = window;
  // Tells a call and its output in one event, so each step is already done, or refused, when the
  // agent speaks.
  const does = (runId: string, command: string, output: unknown) => {
    const call = { runId, sessionKey: open, timestamp: 1, tool: 'exec' };
    main.emit('agent:tool-call', { ...call, input: { command }, output });
  };
  await chat.send('Is it there?');
  // Belongs to the question before. Its short answer "Yes." makes no project, and the request that
  // follows has to begin with its own steps.
  does('q', 'node enrich-query.mjs enrich --column-name Mail', {});
  main.says(open, 'q', 'Yes.', { type: 'result' });
  await chat.send('Find five leads for me');
  does('r', 'node leads-query.mjs generate', { error: 'Busy' });
  does('r', 'node campaigns-query.mjs start 1', {});
  // With 19 characters the text is too short to make work of the run, even after two tool calls.
  // One character more, and the project is there, already completed because that text is the
  // result.
  main.says(open, 'r', 'x'.repeat(19), { type: 'progress' });
  expect(work(window)).toEqual([]);
  main.says(open, 'r', 'x'.repeat(20), { type: 'result' });
  const [project] = chat.projects.all.value;
  expect(project).toMatchObject({ status: 'completed' });
  // Steps from before the project existed are taken over in their order, and the refused one is
  // kept as an error, not as an action.
  expect(project?.activity.map(({ type, content }) => [type, content]).slice(1, 3)).toEqual([
    ['error', 'Finding leads'],
    ['action', 'Starting the campaign'],
  ]);
});

test('what the agent says of waiting makes nothing wait that runs', async () => {
  const window = await atWork();
  const { chat, main, open, clock } = window;
  await clock.advance(1_000);
  main.says(open, 'run-1', 'The next task is always **waiting**. So');
  // The project itself is stored as waiting. `workOf` turns this into running only while its
  // conversation is in the set, hence two statuses for one project.
  const status = (...working: string[]) =>
    workOf(chat.projects.all.value[0]!, new Set(working)).status;
  expect([status(open), status()]).toEqual(['running', 'waiting']);
  // The last whole sentence is shown, without its bold marks. The "So" that has only begun is left
  // out.
  expect(chat.projects.all.value[0]?.currentAction).toBe('The next task is always waiting');
});

test('the end of one run ends the work of its own conversation only', async () => {
  const window = await atWork();
  const { chat, main } = window;
  // Kept before `create`, because `window.open` names the new conversation from then on.
  const first = window.open;
  chat.conversations.create();
  await chat.send('Hello');
  main.says(window.open, 'run-2', 'Hi', { type: 'result' });
  // A message the agent sends of its own accord comes as a result too, and in the same
  // conversation, but it is from another run and so ends nothing.
  main.says(first, 'heartbeat-1', 'Good morning', { type: 'result', isProactive: true });
  expect(work(window)).toMatchObject([[expect.any(String), 'running', 'Going to acme.com']]);

  main.says(first, 'run-1', 'Agent error', { type: 'error' });
  expect(work(window)[0]?.[1]).toBe('needs_attention');
  // It is tried again by itself.
  main.says(first, 'run-1', 'Here');
  // The run that failed speaks again under the same id, which takes the project out of
  // `needs_attention` and lets this result complete it.
  main.says(first, 'run-1', 'Here they are.', { type: 'result' });
  expect(work(window)[0]?.[1]).toBe('completed');
  chat.conversations.delete(first);
  expect(work(window)).toEqual([]);
});

test.each(['needs_attention', 'paused'])(
  'the next message in its own conversation, and no other, is heard by work that %s',
  async (status) => {
    const window = await atWork();
    const { chat, main, open: first } = window;
    // The pause comes before the error, which then must not turn paused into `needs_attention`.
    if (status === 'paused') await chat.projects.act(chat.projects.all.value[0]!.id, 'pause');
    main.says(first, 'run-1', 'Agent error', { type: 'error' });
    chat.conversations.create();
    await chat.send('Hello');
    expect(work(window)[0]?.[1]).toBe(status);
    chat.conversations.switchTo(first);
    await chat.send('Thanks');
    // What went wrong is no success because one has read of it.
    expect(work(window)[0]?.[1]).toBe(status === 'paused' ? 'paused' : 'failed');
  },
);

test('what is stopped or cut off is never taken for finished', async () => {
  const storage = new FakeStorage();
  const window = await atWork(storage);
  await window.chat.stop();
  // A stopped run still sends a result. `aborted` marks it as no success, and the "Thanks" after
  // it must not change that either.
  window.main.says(window.open, 'run-1', 'Stopped.', { type: 'result', data: { aborted: true } });
  await window.chat.send('Thanks');
  expect(work(window)[0]?.slice(1)).toEqual(['failed', 'Stopped']);
  window.close();

  // This window closes in the middle of its run. The next one to read the storage finds work that
  // nobody goes on with and reports it as `needs_attention`, next to the older project that stays
  // failed.
  const next = await atWork(storage, 'run-2');
  next.close();
  const last = await TestWindow.connected(storage);
  expect(work(last).map(([, status]) => status)).toEqual(['failed', 'needs_attention']);
});

test('a project follows what the agent answers to pause, resume and stop', async () => {
  const window = await atWork();
  const { chat, main, open } = window;
  const [project] = chat.projects.all.value;
  const act = (action: ProjectAction) => chat.projects.act(project!.id, action);
  main.answers.project = async () => ({ success: false, error: 'Not connected' });
  // A refusal is handed back to the caller as it is, and the project keeps its status.
  expect(await act('pause')).toEqual({ success: false, error: 'Not connected' });
  expect(work(window)[0]?.[1]).toBe('running');

  main.answers.project = async () => ({ success: true });
  await act('pause');
  // While paused, neither the aborted run nor the answer to the pause counts as an end. After
  // `resume` the next result completes the project again.
  main.says(open, 'run-1', 'Stopped.', { type: 'result', data: { aborted: true } });
  main.says(open, 'run-2', 'Paused at 3 of 10.', { type: 'result' });
  expect(work(window)[0]?.[1]).toBe('paused');
  await act('resume');
  main.says(open, 'run-3', 'All 10 are there.', { type: 'result' });
  expect(work(window)[0]?.[1]).toBe('completed');

  chat.conversations.create();
  // By its name once the request is too long ago to be stored.
  chat.transcripts.change(open, () => []);
  await act('stop');
  const asked = 'Find five leads for me';
  // The refused pause was asked for as well, hence two of them. To the agent, stop goes out as
  // "cancel", and with the conversation of the project, not the one in view.
  expect(main.projects).toEqual(
    ['pause', 'pause', 'resume', 'cancel'].map((wish) => [wish, open, asked]),
  );
});

// A request that says enough stands alone. A brief one carries the question it answers, which is
// the last paragraph of the agent's message, without the "Done." before it. Of a skill only its
// command is left, "/news".
test.each([
  ['Find all their CFOs', 'Find all their CFOs'],
  ['Find CFOs', 'Find CFOs (in answer to: Shall I find CFOs?)'],
  ['Yes', 'Yes (in answer to: Shall I find CFOs?)'],
  ['Please continue', 'Please continue (in answer to: Shall I find CFOs?)'],
  ['[RUNNING SKILL: News (/news)]\n\nGet the news', '/news'],
])('work is gone on with by what was asked for last: %j', async (request, named) => {
  const window = await TestWindow.connected();
  const { chat, main, open } = window;
  await chat.send('Start the price campaign, to everybody');
  main.says(open, 'run-1', 'Done.\n\nShall I find CFOs?', { type: 'result' });
  await chat.send(request);
  main.emit('agent:tool-call', { runId: 'run-2', sessionKey: open, timestamp: 1, tool: 'browser' });
  // Ends the run with an error, so there is a project to retry. For the agent a retry is a
  // "resume".
  main.says(open, 'run-2', LOOKING, { type: 'error' });
  await chat.projects.act(chat.projects.all.value[0]!.id, 'retry');
  expect(main.projects).toEqual([['resume', open, named]]);
});

test.each([
  ['stopped at once', () => {}],
  ['stopped', ({ main, open }: TestWindow) => main.says(open, 'run-1', LOOKING)],
  [
    'broken off by a failure',
    ({ main, open }: TestWindow) => {
      main.says(open, 'run-1', LOOKING);
      main.says(open, 'run-1', 'Overloaded', { type: 'error' });
    },
  ],
])('"Please continue" stands for the request before it that was %s', async (_, begin) => {
  const window = await TestWindow.connected();
  const { chat, main, open } = window;
  await chat.send('Find all their CFOs');
  begin(window);
  await chat.send('Stop');
  await chat.stop();
  for (const runId of ['run-2', 'run-3']) {
    await chat.send('Please continue');
    const call = { runId, sessionKey: open, timestamp: 1, tool: 'browser' };
    main.emit('agent:tool-call', call);
    main.says(open, runId, LOOKING, { type: 'error' });
  }
  await chat.projects.act(chat.projects.all.value.at(-1)!.id, 'retry');
  expect(main.projects).toEqual([['resume', open, 'Find all their CFOs']]);
});

test('what a routine does by hand is its own work, also after a reload, and no request of the user', async () => {
  const storage = new FakeStorage();
  const before = await TestWindow.connected(storage);
  const { open } = before;
  const search = { tableId: '', found: 0, analyzed: 0, completion: 0, sessionKey: open };
  before.chat.conversations.rename(open, 'Check accounts');
  await before.chat.send('Start the price campaign');
  const runId = byHand('run-1');
  const call = { runId, sessionKey: open, timestamp: 1, tool: 'exec', input: { command: 'ls' } };
  before.main.emit('agent:tool-call', call);
  // The first window is never closed, so its transcript is written out here for the second one to
  // read.
  before.chat.transcripts.saveAll();

  const window = await TestWindow.connected(storage);
  const { chat, main } = window;
  main.emit('lead-progress', { ...search, status: 'generating' });
  await chat.stop(open);
  // The work bears the name of the conversation and not "Start the price campaign", the last thing
  // the user asked for. Retry passes on the same name.
  expect(work(window)).toEqual([['Check accounts', 'failed', 'Stopped']]);
  const { id, requestId } = chat.projects.all.value[0]!;
  expect(await chat.projects.callsFor(open, requestId)).toMatchObject([{ runId }]);
  await chat.projects.act(id, 'retry');
  expect(main.projects).toEqual([['resume', open, 'Check accounts']]);
});

test('a campaign is work though its start was the only step, and belongs to its own request', async () => {
  const window = await TestWindow.connected();
  const { chat, main, open } = window;
  await chat.send('Start the campaign');
  const command = 'node "$TINDRAL_CAMPAIGNS_CLI" start --id "c-1"';
  const call = { runId: 'r', sessionKey: open, timestamp: 1, tool: 'exec', input: { command } };
  main.emit('agent:tool-call', call);
  await chat.stop();
  // The agent has not said a word, so the start of the campaign alone has made this project.
  expect(work(window)).toEqual([[expect.any(String), 'failed', 'Stopped']]);
  const { requestId } = chat.projects.all.value[0]!;
  expect(await chat.projects.callsFor(open, requestId)).toMatchObject([{ input: { command } }]);
  // A request that is not known has no calls, rather than those of another one.
  expect(await chat.projects.callsFor(open, 'long ago')).toEqual([]);
});

test('a search that is killed as soon as it begins, or begins anew, is known to be cut off', async () => {
  const storage = new FakeStorage();
  const window = await TestWindow.connected(storage);
  const { chat, main, open, clock } = window;
  const search = { tableId: 't', found: 0, analyzed: 0, completion: 0, sessionKey: open };
  // Copies what is stored at this moment and opens a new window on the copy, as if the app had
  // been killed just now. The first window and its storage go on undisturbed.
  const isCutOff = () => {
    const disk = new FakeStorage();
    for (const [key, text] of storage.entries) disk.setItem(key, text);
    return new TestWindow(disk).chat.projects.all.value.map(({ status }) => status);
  };
  await chat.send('Find five leads for me');
  main.emit('lead-progress', { ...search, status: 'generating' });
  expect(isCutOff()).toEqual(['needs_attention']);
  main.emit('lead-progress', { ...search, status: 'completed', ended: 'finished' });
  // The end of a search may take a moment to reach the storage, but a beginning is checked without
  // any wait. Were it written late, a kill right after it would leave no trace, or an old
  // "completed".
  await clock.advance(2_000);
  expect(isCutOff()).toEqual(['completed']);
  main.emit('lead-progress', { ...search, status: 'generating' });
  expect(isCutOff()).toEqual(['needs_attention']);
});

test('a short title takes the place of the detected name', async () => {
  const window = await TestWindow.connected();
  window.main.answers.summarizeTask = async () => ({ success: true, title: 'Five Leads' });
  await window.chat.send('Find five leads for me');
  window.main.says(window.open, 'run-1', LOOKING);
  const call = { runId: 'run-1', sessionKey: window.open, timestamp: 1, tool: 'browser' };
  window.main.emit('agent:tool-call', call);
  // The title arrives by a promise, after the project has been made under its detected name.
  await settled();
  expect(work(window)[0]?.[0]).toBe('Five Leads');
});

test('a project remembers what was asked for, not the "yes" that set it off', async () => {
  const window = await TestWindow.connected();
  await window.chat.send('Find five leads for me');
  window.main.says(window.open, 'run-1', 'Shall I go ahead?', { type: 'result' });
  // A new request with a run of its own, and it is this run that makes the project. The wording
  // still has to come from the message before it.
  await window.chat.send('Yes, please go ahead');
  window.main.says(window.open, 'run-2', LOOKING);
  const call = { runId: 'run-2', sessionKey: window.open, timestamp: 1, tool: 'browser' };
  window.main.emit('agent:tool-call', call);
  expect(window.chat.projects.all.value[0]?.request).toBe('Find five leads for me');
});
