/*
 * Drives a whole chat through a test window and reads back what the user would find: transcript
 * lines, which conversations are at work, the text in the composer, and what was sent or stored.
 * The tests raise the events of the main side themselves and replace its answers where a call has
 * to fail or hang. Timers are reached by advancing the window's clock, pending promises by
 * awaiting settled(). Where the app is quit or the user changes, a second window is opened on the
 * same storage.
 */
import { expect, test } from 'vitest';
import type { KnownSkill } from '../../skills';
import { FakeStorage, settled, TestWindow } from './window-fixture';

/**
 * A whole line as window.lines() gives it, with the type of the message before its text.
 */
const LOST =
  'status: Tindral lost its connection for a sec. Check your internet and give it another go.';
const OVERWHELMED = /^status: Tindral's a bit overwhelmed/;

test('two conversations work at once, and each keeps to its own transcript', async () => {
  const window = await TestWindow.connected();
  const { chat, main } = window;
  const first = window.open;
  await chat.send('Find leads');
  main.runs(first);
  main.says(first, 'run-1', 'Looking');

  const second = chat.conversations.create().id;
  await chat.send('Write a mail');
  // The list names all conversations at work, so one that is left out of a later list no longer
  // runs.
  main.runs(first, second);
  main.says(second, 'run-2', 'Dear');
  // Progress carries the whole text so far, not a piece to append: "Looking" and then "Looking
  // for" remain one line.
  main.says(first, 'run-1', 'Looking for');
  // The second conversation is open at this moment, so the call has to find its transcript by the
  // session key, not by what is on show.
  main.emit('agent:tool-call', { runId: 'run-1', sessionKey: first, timestamp: 1, tool: 'read' });
  chat.conversations.switchTo(first);
  main.says(first, 'run-1', 'Looking for leads');
  chat.conversations.switchTo(second);
  main.says(first, 'run-1', 'Found three', { type: 'result' });
  main.runs(second);

  expect(window.lines(first)).toEqual(['user: Find leads', 'result: Found three']);
  expect(window.lines(second)).toEqual(['user: Write a mail', 'progress: Dear']);
  expect(chat.transcripts.of(first).value[1]).toMatchObject({ toolCalls: [{ tool: 'read' }] });
  expect([window.isWorking(first), window.isWorking(second)]).toEqual([false, true]);
  // The first got its result while the second was open, so only the first has something unread.
  expect(chat.conversations.find(first)?.hasUnread).toBe(true);
  expect(chat.conversations.find(second)?.hasUnread).toBe(false);

  // What comes late or again of a finished run changes nothing.
  main.says(first, 'run-1', 'Found');
  // Taken at face value, the late progress would shorten the finished reply, and the repeated
  // result would add a third line.
  main.says(first, 'run-1', 'Found three', { type: 'result' });
  expect(window.lines(first)).toHaveLength(2);
  expect(window.isWorking(first)).toBe(false);
});

test('a skill runs by its shortcut or as it was chosen, and names its conversation', async () => {
  const window = await TestWindow.connected();
  const { chat, main, skills } = window;
  expect(skills.user).toBe('ada');
  const digest = { id: 'user-1', name: 'Weekly Digest', prompt: '1. Stop at the news' };
  // Skills are looked up by their shortcut, and the composer's text has to be exactly that for the
  // prompt to be sent in its place.
  skills.known['/weekly-digest'] = digest as KnownSkill;
  chat.composer.setText('/weekly-digest');
  chat.composer.submit();
  await settled();
  const text = '[RUNNING SKILL: Weekly Digest (/weekly-digest)]\n\n1. Stop at the news';
  expect(window.lines()).toEqual([`user: ${text}`]);
  expect(chat.conversations.find(window.open)?.name).toBe('Weekly Digest');

  // The twin of the same name is the one that was picked.
  await chat.send({ ...digest, id: 'user-2' });
  // Without an id there is no run to count, so the list below has two entries after three sends.
  await chat.send({ ...digest, id: undefined });
  expect(skills.runs).toEqual(['user-1', 'user-2']);
  main.answers.sendMessage = async () => ({ success: false, error: 'fetch failed' });
  await chat.send(digest);
  // A refused send is not counted as a run of the skill.
  expect(skills.runs).toHaveLength(2);
  // The very skill waits for another try, without a text that could call another one.
  expect(chat.composer.text.value).toBe('');
  // The refusal is kept under the id of its conversation, together with the skill as it was
  // chosen.
  expect([...chat.composer.refusedSkills.value]).toEqual([[window.open, digest]]);

  // Words after the shortcut make it an ordinary message, which goes out as typed and without the
  // skill's prompt.
  await chat.send('/weekly-digest of last week');
  expect(main.sent.at(-1)?.[0]).toBe('/weekly-digest of last week');
});

test('a refused skill is tried again without what was written meanwhile', async () => {
  const { chat, main } = await TestWindow.connected();
  const digest = { name: 'Weekly Digest', prompt: '1. Read the news' };
  // The failed health check refuses the skill before it is sent, which is why the single entry in
  // main.sent further down is the retry.
  main.answers.checkHealth = async () => false;
  await chat.send(digest);
  main.answers.checkHealth = async () => true;
  chat.composer.setText('Dear Ms Berg');
  // The retry takes the skill alone. The draft is neither sent along nor cleared.
  expect(chat.composer.retrySkill(digest)).toBe(true);
  await settled();
  expect(main.sent).toHaveLength(1);
  expect(chat.composer.text.value).toBe('Dear Ms Berg');
});

test('two runs may say the same', async () => {
  const window = await TestWindow.connected();
  const answer = 'I found no new leads since yesterday.';
  // The same words come under two run ids with a question in between, so they must not be merged
  // as one reply that arrives twice.
  for (const run of ['run-1', 'run-2']) {
    await window.chat.send('Any news?');
    window.main.says(window.open, run, answer, { type: 'result' });
  }
  expect(window.lines()).toEqual([
    'user: Any news?',
    `result: ${answer}`,
    'user: Any news?',
    `result: ${answer}`,
  ]);
  // What a routine finds the next day is news, too.
  await window.clock.advance(86_400_000);
  // No question precedes this one, and the last line has the very same words. Only the new run and
  // the day that has passed tell them apart, and it still becomes the fifth line.
  window.main.says(window.open, 'run-3', answer, { type: 'result' });
  expect(window.lines()).toHaveLength(5);
});

/**
 * Both replies share their first 200 characters and part only after them, so progress that has got
 * no further than BEGINNING could belong to either.
 */
const BEGINNING = 'Here are the leads that I found'.padEnd(200, '.');
const ADA = `${BEGINNING} Ada of Acme`;
const BOB = `${BEGINNING} Bob of Birch`;

// Each row holds the end of the test's name, what the runs say in order, and the lines that must
// remain. A step without a type is progress. The same text under a second run must not add a line,
// but a different ending, an error or a very short text must.
test.each<[string, [run: string, text: string, type?: 'result' | 'error'][], string[]]>([
  [
    'streams again',
    [
      ['a', ADA, 'result'],
      ['b', 'Here'],
      ['b', BEGINNING],
      ['b', ADA],
      ['b', ADA, 'result'],
    ],
    [`result: ${ADA}`],
  ],
  [
    'has its end under the other run',
    [
      ['a', BEGINNING],
      ['b', ADA, 'result'],
      ['a', BEGINNING],
    ],
    [`result: ${ADA}`],
  ],
  [
    'turns out to be another one',
    [
      ['a', ADA, 'result'],
      ['b', BEGINNING],
      ['b', BOB],
      ['b', BOB, 'result'],
    ],
    [`result: ${ADA}`, `result: ${BOB}`],
  ],
  [
    'was behind when the two part',
    [
      ['a', BEGINNING],
      ['b', ADA, 'result'],
      ['a', BOB, 'result'],
    ],
    [`result: ${ADA}`, `result: ${BOB}`],
  ],
  [
    'is followed by an error in its words',
    [
      ['a', BEGINNING, 'result'],
      ['b', ADA, 'error'],
    ],
    [`result: ${BEGINNING}`, `error: ${ADA}`],
  ],
  [
    'is too short to tell',
    [
      ['a', 'Done.', 'result'],
      ['b', 'Done.', 'result'],
    ],
    ['result: Done.', 'result: Done.'],
  ],
  [
    'is whole when the run that began it fails',
    [
      ['a', BEGINNING],
      ['b', ADA, 'result'],
      ['a', 'Overloaded', 'error'],
    ],
    [`result: ${ADA}`, 'error: Overloaded'],
  ],
])('a reply that comes under two runs is one: it %s', async (_, said, lines) => {
  const window = await TestWindow.connected();
  for (const [run, text, type = 'progress'] of said)
    window.main.says(window.open, run, text, { type });
  expect(window.lines()).toEqual(lines);
});

test('what belongs to no conversation of this user is dropped', async () => {
  const storage = new FakeStorage();
  const ada = await TestWindow.connected(storage, 'ada');
  const hers = ada.open;
  await ada.chat.send('Hello');
  ada.close();

  const bob = await TestWindow.connected(storage, 'bob');
  // Noted before the foreign events arrive, so that anything saved on their account would show up
  // as an additional key.
  const before = [...storage.entries.keys()];
  const call = { runId: 'run-2', sessionKey: hers, timestamp: 1, tool: 'read' };
  bob.main.emit('agent:tool-call', call);
  bob.main.says(hers, 'run-1', 'For Ada', { type: 'result' });
  // A minute gives a delayed save the time to happen; without it the comparison could pass too
  // early.
  await bob.clock.advance(60_000);
  expect([...storage.entries.keys()]).toEqual(before);
  expect(bob.chat.conversations.all.value).toHaveLength(1);
});

test('a refused message goes back to where it was written, and the reason stays', async () => {
  const window = await TestWindow.connected();
  const { chat, main } = window;
  const meant = window.open;
  // Filled in when sendMessage is called, so the test decides when the refusal arrives. The
  // settled() after submitting matters: before it, this could still be the empty function and
  // nothing would be refused.
  let refuse = () => {};
  main.answers.sendMessage = () =>
    new Promise((resolve) => {
      refuse = () => resolve({ success: false, error: 'fetch failed' });
    });
  chat.composer.setText('A long letter');
  expect(chat.composer.submit()).toBe(true);
  await settled();
  expect(window.lines()).toEqual(['user: A long letter']);

  chat.composer.setText('more');
  chat.conversations.create();
  await window.clock.advance(1_000);
  refuse();
  await settled();
  // The new conversation is open now, and neither the letter nor the reason for its refusal may
  // turn up there.
  expect(window.lines()).toEqual([]);
  // The draft on show is left as it is. The letter joins it only in the conversation it was
  // written for, as the loop below checks.
  expect(chat.composer.text.value).toBe('more');
  expect(chat.conversations.find(meant)?.hasUnread).toBe(true);

  // Also when the window is closed before anybody looks there.
  window.page('leaving');
  const next = new TestWindow(window.storage);
  for (const { conversations, composer } of [next.chat, chat]) {
    conversations.switchTo(meant);
    expect(composer.text.value).toBe('A long letter\n\nmore');
  }
  // The refused message is gone from the transcript, since its text is back in the composer; only
  // the reason is left.
  expect(window.lines()).toEqual([LOST]);
  expect(window.isWorking()).toBe(false);

  // A prompt that was never typed comes back just the same.
  chat.composer.setText('');
  main.answers.sendMessage = async () => ({ success: false, error: 'Not connected' });
  // This goes past the composer, which is empty, so the prompt comes back alone, without a blank
  // line or a draft after it.
  expect(await chat.send('Research Acme')).toBe(false);
  expect(chat.composer.text.value).toBe('Research Acme');
});

test('an earlier message is taken up before what is written, once', async () => {
  const { composer } = (await TestWindow.connected()).chat;
  composer.setText('And Bolt?');
  composer.takeUp('Research Acme');
  // The second call finds the message already at the head of the text and must not put it there
  // again.
  composer.takeUp('Research Acme');
  expect(composer.text.value).toBe('Research Acme\n\nAnd Bolt?');
});

test('with the backend down nothing is sent', async () => {
  const window = await TestWindow.connected();
  window.main.answers.checkHealth = async () => false;
  expect(await window.chat.send('Hello')).toBe(false);
  // The health check comes before sending, so a failed one keeps the message from leaving at all.
  expect(window.main.sent).toEqual([]);
  expect(window.lines()[0]).toMatch(/^status: Our system decided to take a coffee break\./);
});

test('a second press of Enter sends nothing twice, and nothing is sent while the agent works', async () => {
  const window = await TestWindow.connected();
  const { composer } = window.chat;
  composer.setText('Hello');
  expect(composer.submit()).toBe(true);
  // The reply ends the run at once. The next submit is therefore refused for coming too soon, not
  // because the agent is at work.
  window.main.says(window.open, 'run-1', 'Hi', { type: 'result' });
  composer.setText('Hello');
  expect(composer.submit()).toBe(false);
  await window.clock.advance(500);
  expect(composer.submit()).toBe(true);
  // Waits out the pause after the last press, so that the refusal below can only come from the
  // second "Hello", which is still unanswered.
  await window.clock.advance(500);
  composer.setText('And then?');
  expect(composer.submit()).toBe(false);
  expect(composer.text.value).toBe('And then?');
});

test('what is written in another conversation goes off at once', async () => {
  const window = await TestWindow.connected();
  const { composer, conversations } = window.chat;
  composer.setText('Hello');
  composer.submit();
  conversations.create();
  composer.setText('And here?');
  // No time has passed since the first press and the first conversation is still at work, yet
  // neither holds back a message written elsewhere.
  expect(composer.submit()).toBe(true);
});

test('a stop word stops what runs, and is a message otherwise', async () => {
  const window = await TestWindow.connected();
  const { chat, main } = window;
  const id = window.open;
  // Nothing runs yet, so the word goes to the agent like any other text.
  await chat.send('wait');
  expect(main.sent.map(([text]) => text)).toEqual(['wait']);
  main.runs(id);
  main.says(id, 'run-1', 'Waiting for');

  await chat.send('stop');
  expect(main.aborted).toEqual([id]);
  expect(window.isWorking()).toBe(false);
  // One more word was already on its way.
  main.says(id, 'run-1', 'Waiting for you');
  main.runs();
  // The late progress neither lengthens the interrupted reply nor opens a new one below the user's
  // word.
  expect(window.lines()).toEqual(['user: wait', 'interrupted: Waiting for', 'user: stop']);
});

test('signing out stops every agent at work', async () => {
  const window = await TestWindow.connected();
  const first = window.open;
  await window.chat.send('Go');
  window.chat.conversations.create();
  await window.chat.send('Go here');
  await window.chat.signOut();
  // Both are stopped, in the order they were started, although only the second is on show.
  expect(window.main.aborted).toEqual([first, window.open]);
});

test('stopping a conversation that is not on show leaves the open one at work', async () => {
  const window = await TestWindow.connected();
  const { chat, main, open: other } = window;
  await chat.send('Go');
  chat.conversations.create();
  await chat.send('Go here');
  main.runs(other, window.open);
  main.says(window.open, 'run-2', 'Going');
  await chat.stop(other);
  expect(main.aborted).toEqual([other]);
  expect([window.isWorking(other), window.isWorking()]).toEqual([false, true]);
  // Had the stop closed the open run as well, this progress would be dropped as late and the line
  // would stay at "Going".
  main.says(window.open, 'run-2', 'Going on');
  expect(window.lines().at(-1)).toBe('progress: Going on');
});

test('a run that could not be stopped goes on in sight', async () => {
  const window = await TestWindow.connected();
  const { chat, main } = window;
  await chat.send('Go');
  main.says(window.open, 'run-1', 'Going');
  // When the abort is refused the agent keeps working, so the run must not be marked as
  // interrupted: its further text would then be thrown away.
  main.answers.abortAgent = async () => ({ success: false, error: 'Not connected' });
  await chat.stop();
  main.says(window.open, 'run-1', 'Going on');
  expect(window.lines().at(-1)).toBe('progress: Going on');
  expect(window.isWorking()).toBe(true);
});

test('a message stopped before it left is not sent', async () => {
  const window = await TestWindow.connected();
  let healthy = (_: boolean) => {};
  window.main.answers.checkHealth = () =>
    new Promise((resolve) => {
      healthy = resolve;
    });
  const sending = window.chat.send('Delete everything');
  // Lets the send get as far as the health check. Only then does healthy hold the real resolver;
  // called earlier it would do nothing, and awaiting the send would hang.
  await settled();
  await window.chat.stop();
  // The check passes after the stop, so the send has to notice on its own that it is no longer
  // wanted.
  healthy(true);
  await sending;
  expect(window.main.sent).toEqual([]);
});

test('silence is reported after a minute, but never while a run is at work', async () => {
  const window = await TestWindow.connected();
  const { chat, main, clock } = window;
  await chat.send('Anyone there?');
  main.runs(window.open);
  // Five times the limit, but the run is listed as being at work, so the question remains the only
  // line.
  await clock.advance(300_000);
  expect(window.lines()).toHaveLength(1);
  // The list is empty and no reply has come, so the silence is reported at once, without another
  // minute of waiting.
  main.runs();
  expect(window.lines().at(-1)).toMatch(OVERWHELMED);

  await chat.send('Hello?');
  // No run is listed this time, so the limit counts from the message: at 59,999 ms it still waits,
  // and one more millisecond ends it.
  await clock.advance(59_999);
  expect(window.isWorking()).toBe(true);
  await clock.advance(1);
  expect(window.isWorking()).toBe(false);
  expect(window.lines().at(-1)).toMatch(OVERWHELMED);
});

test('a reply cut off by quitting is there again, and has ended', async () => {
  const storage = new FakeStorage();
  const before = await TestWindow.connected(storage);
  const id = before.open;
  await before.chat.send('Tell me a story');
  before.main.runs(id);
  before.main.says(id, 'run-1', 'Once upon a');
  // The reply is still in progress here, so leaving the page has to save it as it stands.
  before.page('leaving');

  const after = await TestWindow.connected(storage);
  // A new window begins with a conversation of its own; the old one has to be opened before its
  // lines can be read.
  expect(after.open).not.toBe(id);
  after.chat.conversations.switchTo(id);
  expect(after.lines()).toEqual(['user: Tell me a story', 'interrupted: Once upon a']);
  expect(after.isWorking()).toBe(false);
  const [message] = after.chat.transcripts.of(id).value;
  // The time has to come back as a Date and not as text, which toEqual would tell apart.
  expect(message?.timestamp).toEqual(new Date('2030-01-01T12:00:00Z'));
});

test('a reply whose search was cut off by quitting promises nothing any more', async () => {
  const storage = new FakeStorage();
  const before = await TestWindow.connected(storage);
  const { chat, main, open: id } = before;
  await chat.send('Find 25 banks');
  const report = { tableId: 't', found: 0, analyzed: 0, completion: 0, sessionKey: id };
  main.emit('lead-progress', { ...report, status: 'generating' });
  // The run itself ends properly. Only the search is still open, and that alone makes the reply
  // count as interrupted after the restart.
  main.says(id, 'run-1', 'The results will appear here.', { type: 'result' });
  before.page('leaving');

  const after = await TestWindow.connected(storage);
  after.chat.conversations.switchTo(id);
  expect(after.lines().at(-1)).toBe('interrupted: The results will appear here.');
});

test('a long reply is saved on the way', async () => {
  const window = await TestWindow.connected();
  // Something new arrives every second, so a save that waited for a longer silence would be put
  // off again and again.
  for (let second = 0; second < 11; second++) {
    window.main.says(window.open, 'run-1', 'x'.repeat(second + 1));
    await window.clock.advance(1_000);
  }
  const stored = window.storage.getItem(`tindral_task_msgs_v8_ada_${window.open}`);
  // Neither a result nor a leaving page came before this, so the text must have been saved while
  // the run went on.
  expect(stored).toContain('xxxxxxxxxx');
});

test('the gateway dies in mid-reply: the text stays, the composer is free', async () => {
  const window = await TestWindow.connected();
  const { chat, main, clock } = window;
  await chat.send('Go');
  main.runs(window.open);
  main.says(window.open, 'run-1', 'Half a');
  const other = chat.conversations.create().id;
  await chat.send('And you?');
  main.runs(window.open, other);
  // The connection drops with two runs open. The one that had written something keeps its text as
  // interrupted, while the one without a word gets the reason instead.
  main.emit('agent:status', { connected: false });
  main.runs();
  const [first] = chat.conversations.all.value;
  expect(window.lines(first?.id)).toEqual(['user: Go', 'interrupted: Half a']);
  expect(window.lines(other)).toEqual(['user: And you?', LOST]);
  expect(chat.activity.working.value.size).toBe(0);
  // Nobody asks for the new connection; the chat is back by itself within two seconds.
  await clock.advance(2_000);
  expect(chat.connection.status.value).toBe('connected');
});

test('a failed run leaves what it had written', async () => {
  const window = await TestWindow.connected();
  window.main.says(window.open, 'run-1', 'Half a reply');
  window.main.says(window.open, 'run-1', 'Overloaded', { type: 'error' });
  // More text from the same run means that it was tried again: the error goes, and the reply
  // continues in a single line.
  window.main.says(window.open, 'run-1', 'Half a reply again');
  expect(window.lines()).toEqual(['progress: Half a reply again']);
  window.main.says(window.open, 'run-1', 'Half a reply');
  window.main.says(window.open, 'run-1', 'Agent error', { type: 'error' });
  window.main.says(window.open, 'run-2', 'All of it');
  // An empty result ends the run with the text it already had, instead of wiping it.
  window.main.says(window.open, 'run-2', '', { type: 'result' });
  expect(window.lines()).toEqual([
    'interrupted: Half a reply',
    'error: Agent error',
    'result: All of it',
  ]);
});

test('a run that is tried again after an error brings its reply', async () => {
  const window = await TestWindow.connected();
  window.main.says(window.open, 'run-1', 'Overloaded', { type: 'error' });
  window.main.says(window.open, 'run-1', 'Here');
  window.main.says(window.open, 'run-1', 'Here it is', { type: 'result' });
  expect(window.lines()).toEqual(['result: Here it is']);
});

test('tool calls join the message of their run, each once', async () => {
  const window = await TestWindow.connected();
  const { main, chat } = window;
  await chat.send('Look it up');
  // Input and output of one call may come in separate events. The second event below completes the
  // first call rather than adding another.
  const call = { runId: 'run-1', tool: 'web_search', timestamp: 1, sessionKey: window.open };
  main.emit('agent:tool-call', { ...call, input: { query: 'Acme' } });
  main.emit('agent:tool-call', { ...call, output: { error: 'Offline' } });
  main.says(window.open, 'run-1', 'Acme makes everything.');
  // There is no session key here, so the call can be placed only by its run id. Input and output
  // come together this time.
  const next = { ...call, input: { query: 'Acme Ltd' }, sessionKey: undefined };
  main.emit('agent:tool-call', { ...next, output: 'Error: offline' });
  const message = chat.transcripts.of(window.open).value.at(-1);
  // Both forms of failure count, an object with an error and a text that begins with "Error:". The
  // words came after the first call and before the second, so they are kept with index 1.
  expect(message).toMatchObject({
    content: 'Acme makes everything.',
    toolCalls: [
      { input: { query: 'Acme' }, failed: true },
      { input: { query: 'Acme Ltd' }, failed: true },
    ],
    contentHistory: [{ toolCallIndex: 1, toolDescription: 'Searching: "Acme Ltd"' }],
  });
});

test('a search counts as work until its last word, whatever the run does meanwhile', async () => {
  const window = await TestWindow.connected();
  const { main, chat, clock } = window;
  const id = window.open;
  const report = { tableId: 't', found: 0, analyzed: 0, completion: 0, sessionKey: id };
  main.emit('lead-progress', { ...report, status: 'generating' });
  // The run is over with this result, but the search reported as generating keeps the conversation
  // at work.
  main.says(id, 'run-1', 'I search.', { type: 'result' });
  chat.conversations.create();
  // Twice the time after which silence would end an ordinary wait.
  await clock.advance(120_000);
  expect([window.isWorking(id), window.isWorking()]).toEqual([true, false]);
  main.emit('lead-progress', { ...report, status: 'completed_no_results', ended: 'finished' });
  expect(window.isWorking(id)).toBe(false);
  expect(chat.jobs.of(id)).toHaveLength(1);
  // That nothing was found stays until there is news.
  await clock.advance(4_000);
  expect(chat.jobs.of(id)).toHaveLength(1);
  // Another table reports, and its job takes the place of the one without results, so the count
  // stays at one.
  main.emit('lead-progress', { ...report, tableId: 'u', status: 'completed', ended: 'finished' });
  expect(chat.jobs.of(id)).toHaveLength(1);
  // A completed job disappears after four seconds, unlike the one without results, which outlasted
  // the same wait above.
  await clock.advance(4_000);
  expect(chat.jobs.of(id)).toEqual([]);
  main.emit('lead-progress', { ...report, status: 'completed_no_results', ended: 'finished' });
  chat.conversations.switchTo(id);
  // The next message is news enough: it clears the job that found nothing.
  await chat.send('Who answered?');
  expect(chat.jobs.of(id)).toEqual([]);
});

test('a reply whose search was stopped says that nothing more comes of it', async () => {
  const window = await TestWindow.connected();
  const { main, chat, open: id } = window;
  main.says(id, 'run-1', 'Done with this.', { type: 'result' });
  // No search is open, so there is nothing to take back and the finished reply stays a result.
  await chat.stop();
  expect(window.lines()).toEqual(['result: Done with this.']);
  const report = { tableId: 't', found: 0, analyzed: 0, completion: 0, sessionKey: id };
  main.emit('lead-progress', { ...report, status: 'generating' });
  main.says(id, 'run-2', 'The results will appear here.', { type: 'result' });
  await chat.stop();
  expect(window.lines().at(-1)).toBe('interrupted: The results will appear here.');

  await chat.send('Find more');
  main.emit('lead-progress', { ...report, status: 'generating' });
  main.says(id, 'run-3', 'More will appear here.', { type: 'result' });
  // The agent already answers while the stop is under way. The mark must go to the reply that
  // promised results, not to whichever is last when the call returns.
  main.answers.project = async () => {
    main.says(id, 'run-4', 'It is cancelled.', { type: 'result' });
    return { success: true };
  };
  await chat.projects.act(chat.projects.all.value.at(-1)!.id, 'stop');
  expect(window.lines().slice(-2)).toEqual([
    'interrupted: More will appear here.',
    'result: It is cancelled.',
  ]);

  await chat.send('Find others');
  main.emit('lead-progress', { ...report, status: 'generating' });
  main.says(id, 'run-5', 'Others will appear here.', { type: 'result' });
  await chat.projects.act(chat.projects.all.value.at(-1)!.id, 'pause');
  // Comes between pause and stop, and has nothing to do with the search. The stop must pass over
  // it and mark the reply before the pause.
  main.says(id, 'run-6', 'It is Friday.', { type: 'result' });
  await chat.projects.act(chat.projects.all.value.at(-1)!.id, 'stop');
  expect(window.lines().slice(-2)).toEqual([
    'interrupted: Others will appear here.',
    'result: It is Friday.',
  ]);
});

test('a stopped search is told where it began, not at what was answered meanwhile', async () => {
  const window = await TestWindow.connected();
  const { main, chat, open: id } = window;
  const tableId = '11111111-2222-4333-8444-555555555555';
  const command = 'node "$TINDRAL_LEADS_CLI" generate --query x';
  // The output names the table that the later reports carry, which ties the search to the reply of
  // run-1.
  const call = { tool: 'exec', input: { command }, output: { table_id: tableId } };
  main.emit('agent:tool-call', { ...call, runId: 'run-1', timestamp: 1, sessionKey: id });
  main.says(id, 'run-1', 'I search.', { type: 'result' });
  const report = { tableId, found: 0, analyzed: 0, completion: 0, sessionKey: id };
  main.emit('lead-progress', { ...report, status: 'generating' });
  main.says(id, 'run-2', 'It is Friday.', { type: 'result' });
  await chat.stop();
  // The later answer is untouched, although it was the last line when the search was stopped.
  expect(window.lines()).toEqual(['interrupted: I search.', 'result: It is Friday.']);

  main.says(id, 'run-3', 'It goes on.', { type: 'result' });
  // The same table reports again after run-3 has spoken, so this time the stop marks the reply of
  // run-3 and not the one where the search first began.
  main.emit('lead-progress', { ...report, status: 'generating' });
  await chat.stop();
  expect(window.lines().at(-1)).toBe('interrupted: It goes on.');
});

test('a run that ends without a word or an action says so, unless it was stopped', async () => {
  const window = await TestWindow.connected();
  const { chat, main } = window;
  await chat.send('Well?');
  main.says(window.open, 'run-1', '', { type: 'result' });
  expect(window.lines()).toEqual(['user: Well?', expect.stringMatching(/without a reply/)]);

  await chat.send('Go on');
  main.says(window.open, 'run-3', 'I do.');
  await chat.send('And more');
  // The run had already spoken before the last question, so its end repeats nothing and is not
  // taken for an end without a reply.
  main.says(window.open, 'run-3', 'I do.', { type: 'result' });
  expect(window.lines().at(-1)).toBe('user: And more');

  await chat.send('And now?');
  await chat.stop();
  // Empty like the first result, but marked as aborted: the user stopped it and needs no
  // explanation.
  main.says(window.open, 'run-2', '', { type: 'result', data: { aborted: true } });
  expect(window.lines().at(-1)).toBe('user: And now?');
});

test('a page that is loaded in mid-run knows which conversations are at work', async () => {
  const getRunningTasks = async () => ({ runningTaskIds: ['t'] });
  // The answer is handed to the constructor because it is wanted while the page loads, before any
  // event has listed a run.
  const window = new TestWindow(undefined, undefined, { getRunningTasks });
  await settled();
  expect(window.isWorking('t')).toBe(true);
  window.main.runs();
  expect(window.isWorking('t')).toBe(false);
});

test('the first message names the conversation', async () => {
  const window = await TestWindow.connected();
  window.main.answers.summarizeTask = async (text) => ({ success: true, title: `On ${text}` });
  await window.chat.send('Acme');
  // The second message is counted but does not rename the conversation, although a title could be
  // had for it, too.
  await window.chat.send('Bolt');
  expect(window.chat.conversations.find(window.open)).toMatchObject({
    name: 'On Acme',
    firstUserMessage: 'Acme',
    messageCount: 2,
  });
});

test('a first message that got no title is asked about again with the next one', async () => {
  const window = await TestWindow.connected();
  await window.chat.send('Acme');
  window.main.answers.summarizeTask = async (text) => ({ success: true, title: `On ${text}` });
  // The title is asked for the first message, not for this one, hence "On Acme" and not "On
  // Thanks".
  await window.chat.send('Thanks');
  expect(window.chat.conversations.find(window.open)?.name).toBe('On Acme');
});

test('a full storage is told once', async () => {
  const window = await TestWindow.connected();
  // Both places have to fail, the storage for want of room and the archive by refusing to write;
  // otherwise the messages would be saved after all.
  window.storage.room = 10;
  window.archive.put = () => Promise.reject(new Error('disk full'));
  await window.chat.send('Hello');
  await window.clock.advance(30_000);
  await window.chat.send('Hello again');
  // Saving has been tried and has failed again by now, and still the user is told only the first
  // time.
  await window.clock.advance(30_000);
  const told = window.lines().filter((line) => line.includes('no room left'));
  expect(told).toHaveLength(1);

  // What could be saved nowhere is there for as long as the window.
  const { open } = window;
  await window.clock.advance(30_000);
  window.chat.conversations.create();
  // Going away and back must not replace the transcript with what was stored, as that lacks the
  // last message.
  window.chat.conversations.switchTo(open);
  expect(window.lines()).toContain('user: Hello again');
});

test('a routine speaks in a conversation of its own, which stays apart from new ones', async () => {
  const { main, chat } = await TestWindow.connected();
  const { conversations } = chat;
  main.emit('cron:conversation', { id: 'r', name: 'Briefing' });
  // The routine's conversation is still empty, yet it must not be handed out as the new one.
  expect(conversations.create().id).not.toBe('r');
  main.says('r', 'run', 'News', { type: 'result', isProactive: true });
  // The same announcement a second time must neither add a conversation nor reset its messages or
  // the unread mark.
  main.emit('cron:conversation', { id: 'r', name: 'Briefing' });
  expect(conversations.find('r')).toMatchObject({ name: 'Briefing', hasUnread: true });
  expect(chat.transcripts.of('r').value).toMatchObject([{ content: 'News', isProactive: true }]);
});

test('what a routine has said for days does not stay in memory', async () => {
  const { main, chat } = await TestWindow.connected();
  main.emit('cron:conversation', { id: 'r', name: 'Briefing' });
  for (let run = 1; run <= 700; run++) {
    main.says('r', `run-${run}`, `News ${run}`, { type: 'result' });
  }
  const kept = chat.transcripts.of('r').value;
  // The oldest messages are let go while the newest stay. The count of the conversation goes on
  // regardless, so it still says 700.
  expect(kept.length).toBeLessThan(500);
  expect(kept.at(-1)).toMatchObject({ content: 'News 700' });
  expect(chat.conversations.find('r')?.messageCount).toBe(700);
});
