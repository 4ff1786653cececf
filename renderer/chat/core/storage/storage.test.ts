/*
 * Checks that what a user says, drafts and works on survives crashes, full storage, damaged
 * records and a locked archive. Some tests drive ConversationStorage directly over fakes of local
 * storage and the archive, others a whole TestWindow whose clock they move by hand. To play a
 * crash, recoverStorage gets an older copy of local storage together with the archive as it is
 * now, and only then is a new store or window opened over the two. Storage keys are written out in
 * full, so changing a prefix or the version in storage.ts breaks these tests.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import type { ChatMessage } from '../types';
import { FakeArchive, FakeStorage, settled, TestWindow } from '../window-fixture';
import type { Project } from '../work/project';
import { ConversationStorage, initializeStorage, recoverStorage } from './storage';

/**
 * Must match the key that migratePrevious builds for this user, or nothing would be migrated.
 */
const OLD = 'tindral_messages_v7_ada';

/**
 * Message n is n minutes after midnight. Date.UTC carries minutes beyond 59 into hours, so message
 * 149 is at 02:29.
 */
function say(index: number): ChatMessage {
  const timestamp = new Date(Date.UTC(2029, 0, 1, 0, index));
  return { id: `m${index}`, type: 'user', content: `Text ${index}`, timestamp };
}
const talk = (length: number) => Array.from({ length }, (_, index) => say(index));

// Only v7 and v8 are kept. A later version such as v9 is cleared like an earlier one, because
// initializeStorage knows no other to migrate from.
test.each([
  [null, false],
  ['v6', false],
  ['v9', false],
  ['v7', true],
  ['v8', true],
])('storage of version %s is kept: %s', (version, isKept) => {
  const storage = new FakeStorage();
  if (version) storage.setItem('tindral_storage_version', version);
  storage.setItem('tindral_tasks_v8_ada', '[]');
  storage.setItem('tindral_task_msgs_v8_ada_1', '[]');
  storage.setItem('theme', 'dark');
  storage.setItem('tindral_draft_v8_ada', '{"1":"Dear"}');
  const archive = new FakeArchive();
  // Not awaited: the archive is checked in this same turn, so the test counts on the fake storing
  // and clearing at once.
  void archive.put('tindral_task_msgs_v8_ada_2', '[]');
  initializeStorage(storage, archive);
  // What an archive has that could not be read yet is of no known version.
  expect(archive.entries.size > 0).toBe(isKept || version === null);
  expect(storage.entries.has('tindral_tasks_v8_ada')).toBe(isKept);
  expect(storage.entries.has('tindral_task_msgs_v8_ada_1')).toBe(isKept);
  expect(storage.getItem('theme')).toBe('dark');
  // The draft outlives even v6 and v9, since its key does not match VERSIONED_KEYS. The fresh
  // archive shows that it comes from local storage.
  const after = new ConversationStorage(storage, new FakeArchive(), 'ada');
  expect(after.loadDrafts()).toEqual({ 1: 'Dear' });
  expect(storage.getItem('tindral_storage_version')).toBe('v8');
});

test('the previous version’s transcript becomes a conversation', () => {
  const storage = new FakeStorage();
  storage.setItem(OLD, JSON.stringify(talk(150)));
  const [conversation] = new ConversationStorage(
    storage,
    new FakeArchive(),
    'ada',
  ).loadConversations();
  // The count and the first message are taken from all 150 messages, before saveMessages cuts the
  // transcript down to its latest 100.
  expect(conversation).toMatchObject({
    name: 'Previous conversation',
    createdAt: '2029-01-01T00:00:00.000Z',
    lastMessageAt: '2029-01-01T02:29:00.000Z',
    firstUserMessage: 'Text 0',
    messageCount: 150,
  });
  // A second store reads what the first has written. With the old key gone it migrates nothing
  // again, so the list still has one conversation.
  const again = new ConversationStorage(storage, new FakeArchive(), 'ada');
  expect(again.loadConversations()).toEqual([conversation]);
  expect(again.loadMessages(conversation?.id ?? '')).toEqual(talk(150).slice(-100));
  expect(storage.entries.has(OLD)).toBe(false);
});

test('the old transcript stays until there is room for its successor', () => {
  const storage = new FakeStorage();
  storage.setItem(OLD, JSON.stringify(talk(20)));
  // Too little for the successor: a write fails, migratePrevious deletes what it has begun and
  // leaves the old key alone.
  storage.room = 500;
  const store = new ConversationStorage(storage, new FakeArchive(), 'ada');
  expect(store.loadConversations()).toEqual([]);
  // Saving a list in the meantime must not count as a finished migration, or the old transcript
  // would be lost.
  store.saveConversations([]);
  expect(storage.entries.has(OLD)).toBe(true);

  // The same store tries again at its next load, without a restart.
  storage.room = Number.POSITIVE_INFINITY;
  expect(store.loadConversations()).toHaveLength(1);
});

/** What the disk has of local storage: after a crash the page finds that again. */
function onDisk(storage: FakeStorage): FakeStorage {
  // A separate object, so what the page writes later does not reach it, just as a crash loses
  // writes that were still on their way.
  const copy = new FakeStorage();
  for (const [key, text] of storage.entries) copy.setItem(key, text);
  return copy;
}

test('after a crash everything is as it was, however old local storage is', async () => {
  const archive = new FakeArchive();
  const first = new TestWindow(undefined, 'ada', {}, archive);
  const { chat, main, clock, open: id } = first;
  await settled();
  // The extreme case: nothing has ever reached the disk, and everything has to come from the
  // archive.
  const never = new FakeStorage();
  await chat.send('Find leads');
  // Taken before the reply, the new name and the second message, so these three can only come back
  // from the archive.
  const old = onDisk(first.storage);
  main.says(id, 'run', 'Found three', { type: 'result' });
  chat.conversations.rename(id, 'Leads');
  chat.composer.setText('And their mails?');
  await clock.advance(1_000);
  chat.composer.submit();
  await settled();
  // A text that was sent must not return as a draft after the crash.
  expect(archive.entries.get('tindral_draft_v8_ada')).not.toContain('mails');
  chat.composer.setText('Dear Ms Berg');
  await clock.advance(1_000);

  for (const disk of [old, never]) {
    await recoverStorage(disk, archive);
    const after = new TestWindow(disk, 'ada', {}, archive);
    after.chat.conversations.switchTo(id);
    await settled();
    expect(after.chat.conversations.find(id)?.name).toBe('Leads');
    expect(after.lines()).toEqual([
      'user: Find leads',
      'result: Found three',
      'user: And their mails?',
    ]);
    expect(after.chat.composer.text.value).toBe('Dear Ms Berg');
    after.close();
    // What one has written is for nobody else.
    expect(new TestWindow(disk, 'bob', {}, archive).chat.composer.text.value).toBe('');
  }
});

test('a crash early in a later session takes nothing either', async () => {
  const archive = new FakeArchive();
  const storage = new FakeStorage();
  // Each call stands for a new session over the same local storage and archive.
  const start = () => new ConversationStorage(storage, archive, 'ada');
  const first = start();
  // Three saves here against one in the next session: if the order of changes were counted anew in
  // each session, that one could pass for older than these and be skipped.
  for (const length of [1, 2, 3]) first.saveMessages('1', talk(length));
  const disk = onDisk(storage);
  start().saveMessages('1', talk(4));
  await settled();
  await recoverStorage(disk, archive);
  const after = new ConversationStorage(disk, archive, 'ada');
  // Recovery may leave the transcript in either place, so the archive is asked when local storage
  // has nothing.
  expect(after.loadMessages('1') ?? (await after.fetchMessages('1'))).toEqual(talk(4));
});

test('a crash takes at most two seconds of a reply, and no step that the agent has begun', async () => {
  const archive = new FakeArchive();
  const { main, clock } = new TestWindow(undefined, 'ada', {}, archive);
  // Here the archive stands for the disk. The name hides the function above within this test.
  const onDisk = () => archive.entries.get('tindral_task_msgs_v8_ada_1') ?? '';
  main.emit('cron:conversation', { id: '1', name: 'Leads' });
  for (let second = 1; second <= 3; second++) {
    main.says('1', 'run-1', `Word ${second}`);
    await clock.advance(1_000);
  }
  // Word 2 was said at second 1 and it is now second 3, so its two seconds are over. Word 3 is
  // only one second old and may still be missing.
  expect(onDisk()).toContain('Word 2');
  const call = { tool: 'exec', input: { command: 'start it' }, timestamp: clock.now() };
  main.emit('agent:tool-call', { ...call, runId: 'run-1', sessionKey: '1' });
  // The clock stands still here: a tool call has to be saved at once, without waiting for the next
  // interval.
  await settled();
  expect(onDisk()).toContain('start it');
});

test('conversations saved longest ago are left to the archive, and reading takes nothing from it', async () => {
  const archive = new FakeArchive();
  const window = new TestWindow(undefined, 'ada', {}, archive);
  const { chat, main, clock, storage } = window;
  const ids = ['a', 'b', 'c', 'd'];
  const key = (id: string) => `tindral_task_msgs_v8_ada_${id}`;
  const isHere = () => ids.filter((id) => storage.entries.has(key(id)));
  // The two seconds between them give each conversation its own time of use, and with it a clear
  // order for moving.
  for (const id of ids) {
    main.emit('cron:conversation', { id, name: id });
    main.says(id, `run-${id}`, id.repeat(900_000), { type: 'result' });
    await clock.advance(2_000);
  }
  // Four transcripts of 900,000 characters make 3.6 million, above the limit of 3 million. Moving
  // a leaves 2.7 million, moving b leaves 1.8 million, and that is below the 2 million at which
  // moving stops.
  expect(isHere()).toEqual(['c', 'd']);

  // Its agent speaks before it is there again, and a crash comes before that is saved.
  chat.conversations.switchTo('a');
  // Nothing is awaited after switching, so the news arrives while the old part is still being
  // fetched.
  main.says('a', 'run-2', 'News');
  await settled();
  const said = () => chat.transcripts.of('a').value.map(({ content }) => content.slice(0, 4));
  expect(said()).toEqual(['aaaa', 'News']);
  // The archive still has the old message alone. Had the news been saved by itself, it would have
  // replaced the 900,000 characters before it.
  expect(JSON.parse(archive.entries.get(key('a')) ?? '')).toHaveLength(1);
  await clock.advance(2_000);
  expect(JSON.parse(archive.entries.get(key('a')) ?? '')).toHaveLength(2);

  // What is deleted is gone everywhere, also when a crash brings back what local storage had.
  const old = onDisk(storage);
  chat.conversations.delete('a');
  await settled();
  expect(isHere()).not.toContain('a');
  await recoverStorage(old, archive);
  // Local storage and the archive are searched together, so that one check covers both: a single
  // entry may be left under the key.
  const texts = [...old.entries, ...archive.entries].filter(([name]) => name === key('a'));
  expect(texts).toEqual([[key('a'), '']]);
});

test('what finds no room in local storage is read from the archive, also after a restart', async () => {
  const storage = new FakeStorage();
  const archive = new FakeArchive();
  const start = () =>
    new ConversationStorage(storage, archive, 'ada', () => {
      // A text that the archive has taken is not lost, so a full local storage alone must not be
      // reported as a failure.
      throw new Error('Nothing was lost');
    });
  // Earlier versions have put it into local storage alone.
  storage.setItem('tindral_task_msgs_v8_ada_0', JSON.stringify(talk(8)));
  const store = start();
  storage.room = 2_000;
  store.saveMessages('1', talk(2));
  store.saveMessages('1', talk(90));
  await settled();
  // The two messages saved first must be gone from local storage, too, or they would be read in
  // place of the ninety.
  expect(store.loadMessages('1')).toBeUndefined();
  expect(await store.fetchMessages('1')).toEqual(talk(90));

  // Four more transcripts of some 670 characters each and a list of over 900 push out the one that
  // only local storage had.
  for (const id of ['2', '3', '4', '5']) store.saveMessages(id, talk(8));
  const conversation = { id: '5', name: 'x'.repeat(900), createdAt: '', updatedAt: '' };
  store.saveConversations([{ ...conversation, messageCount: 8, hasUnread: false }]);
  await settled();
  await recoverStorage(storage, archive);
  expect(start().loadConversations()).toMatchObject([conversation]);
  expect(start().loadMessages('0')).toBeUndefined();
  // It can be fetched because a transcript is put into the archive before it is removed from local
  // storage.
  expect(await start().fetchMessages('0')).toEqual(talk(8));
});

test('one text that can’t be read after a crash keeps nothing else from being recovered and saved', async () => {
  vi.useFakeTimers();
  vi.spyOn(console, 'error').mockReturnValue();
  onTestFinished(() => void vi.useRealTimers());
  const archive = new FakeArchive();
  const [projects, drafts] = ['tindral_projects_v8_ada', 'tindral_draft_v8_ada'];
  await archive.put('busy', 'News', 1);
  await archive.put(projects, 'damaged', 2);
  await archive.put(drafts, '{"":"Dear"}', 3);
  const { get } = archive;
  const refuse = () => Promise.reject(new Error('no'));
  // Refuses once and then answers, so a later try succeeds, while the projects are refused at
  // every try.
  const busy = vi.fn(async () => 'News').mockImplementationOnce(refuse);
  archive.get = async (key) => (key === projects ? refuse() : key === 'busy' ? busy() : get(key));
  const disk = new FakeStorage();
  disk.setItem(projects, '[]');
  const recovering = recoverStorage(disk, archive);
  // The first nine tries fail and wait a second each. The tenth only logs the refused change and
  // goes on with the others.
  await vi.advanceTimersByTimeAsync(10_000);
  const kept = await recovering;
  expect(disk.getItem('busy')).toBe('News');
  // Neither side is overwritten: local storage keeps its own list, and the archive keeps the text
  // that could not be read.
  expect([disk.getItem(projects), archive.entries.get(projects)]).toEqual(['[]', 'damaged']);
  const store = new ConversationStorage(kept.storage, kept.archive, 'ada');
  expect(store.loadDrafts()).toEqual({ '': 'Dear' });
  store.saveDrafts({ '': 'Dear Ada' });
  expect(archive.entries.get(drafts)).toContain('Dear Ada');
});

test('nothing is written over what could not be read after a crash, and the user is told', async () => {
  vi.useFakeTimers();
  vi.spyOn(console, 'error').mockReturnValue();
  onTestFinished(() => void vi.useRealTimers());
  const [storage, archive] = [new FakeStorage(), new FakeArchive()];
  new ConversationStorage(storage, archive, 'ada').saveMessages('1', talk(2));
  // Cloned, because both maps are changed in place and would otherwise be compared with
  // themselves.
  const stored = () => structuredClone([storage.entries, archive.entries]);
  const before = stored();
  // Every try fails as a whole, not over a single change, so after ten waits of a second
  // recoverStorage hands out unchangeable stores.
  archive.savedAfter = () => Promise.reject(new Error('locked'));
  const recovering = recoverStorage(storage, archive);
  await vi.advanceTimersByTimeAsync(10_000);
  const kept = await recovering;
  const onSaveFailed = vi.fn();
  const store = new ConversationStorage(kept.storage, kept.archive, 'ada', onSaveFailed);
  store.deleteMessages('1');
  store.saveMessages('1', talk(1));
  // Lets refused writes settle, so that one arriving late would still show in the comparison.
  await vi.advanceTimersByTimeAsync(0);
  expect(stored()).toEqual(before);
  expect(onSaveFailed).toHaveBeenCalled();
});

test('what one user has is there for no other, and what they delete for nobody', async () => {
  const [storage, archive] = [new FakeStorage(), new FakeArchive()];
  const ada = new ConversationStorage(storage, archive, 'ada');
  ada.saveMessages('1', talk(2));
  ada.saveProjects([{ id: 'p' } as Project]);
  const ben = new ConversationStorage(storage, archive, 'ben');
  // The user’s id is part of each key. Local storage answers undefined for a missing transcript,
  // since the archive may have it; fetching then gives an empty list.
  expect([ben.loadMessages('1'), await ben.fetchMessages('1'), ben.loadProjects()]).toEqual([
    undefined,
    [],
    [],
  ]);
  // Additions have a key of their own, which deleteMessages has to remove as well.
  ada.saveAdditions('1', talk(1));
  ada.deleteMessages('1');
  expect(ada.loadAdditions('1')).toEqual([]);
});

// A full archive is reported although local storage took the text; another refusal is not, as long
// as the text is kept there.
test.each([
  ['QuotaExceededError', 1],
  ['UnknownError', 0],
])('an archive that refuses with %s while local storage still takes texts', async (name, told) => {
  vi.spyOn(console, 'error').mockReturnValue();
  const archive = new FakeArchive();
  archive.put = () => Promise.reject(new DOMException('no', name));
  const onSaveFailed = vi.fn();
  new ConversationStorage(new FakeStorage(), archive, 'ada', onSaveFailed).saveDrafts({});
  await settled();
  expect(onSaveFailed).toHaveBeenCalledTimes(told);
});

test('what is said while the archive can’t be read joins the old part later', async () => {
  const storage = new FakeStorage();
  const archive = new FakeArchive();
  const key = 'tindral_task_msgs_v8_ada_1';
  const conversation = {
    id: '1',
    name: 'Old',
    createdAt: '2029',
    messageCount: 2,
    hasUnread: false,
  };
  // Without a version, initializeStorage would remove the list stored next.
  storage.setItem('tindral_storage_version', 'v8');
  storage.setItem('tindral_tasks_v8_ada', JSON.stringify([conversation]));
  await archive.put(key, JSON.stringify(talk(2)));
  const { get } = archive;
  const said = ({ chat }: TestWindow) => {
    return chat.transcripts.of('1').value.map(({ content }) => content);
  };
  // Two sessions in a row find the archive locked. The second must add to what the first has kept,
  // not replace it.
  for (const news of ['News', 'More']) {
    archive.get = () => Promise.reject(new Error('locked'));
    const window = new TestWindow(storage, 'ada', {}, archive);
    window.chat.conversations.switchTo('1');
    await settled();
    window.main.says('1', news, news, { type: 'result' });
    await window.clock.advance(2_000);
    window.close();
  }
  const window = new TestWindow(storage, 'ada', {}, archive);
  window.chat.conversations.switchTo('1');
  await settled();
  // The archive still refuses, so only the additions are shown, without the old part.
  expect(said(window)).toEqual(['News', 'More']);

  const old = onDisk(storage);
  archive.get = get;
  // Leaving the conversation and coming back makes the window ask the archive again.
  window.chat.conversations.create();
  window.chat.conversations.switchTo('1');
  await settled();
  expect(said(window)).toEqual(['Text 0', 'Text 1', 'News', 'More']);
  await window.clock.advance(2_000);
  expect(JSON.parse(archive.entries.get(key) ?? '')).toHaveLength(4);
  // Four and not six: saving the joined transcript has removed the additions.
  expect(said(new TestWindow(storage, 'ada', {}, archive))).toHaveLength(4);

  // This older disk still has the additions that have since joined the archived transcript; they
  // must not be appended twice.
  await recoverStorage(old, archive);
  const after = new TestWindow(old, 'ada', {}, archive);
  after.chat.conversations.switchTo('1');
  await settled();
  expect(said(after)).toHaveLength(4);
});

// The first does not parse, the next two are no lists, and the last is a list in which no entry
// has the text that parseList asks for.
test.each(['{"half', '{}', 'null', '[null, 5, {}]'])('damaged records %s count as none', (text) => {
  const storage = new FakeStorage();
  for (const key of [OLD, 'tindral_tasks_v8_ada', 'tindral_task_msgs_v8_ada_1'])
    storage.setItem(key, text);
  const store = new ConversationStorage(storage, new FakeArchive(), 'ada');
  expect(store.loadConversations()).toEqual([]);
  expect(store.loadMessages('1')).toEqual([]);
});

test('only what was there at the start was cut off by the end of the application', () => {
  const storage = new FakeStorage();
  const project = { id: 'p', conversationId: '1', status: 'running' };
  storage.setItem('tindral_projects_v8_ada', JSON.stringify([project]));
  const store = new ConversationStorage(storage, new FakeArchive(), 'ada');
  // Called for its side effect: it notes conversation 1 as cut off, and saveMessages below takes
  // that note back.
  store.loadProjects();
  const reply: ChatMessage = { ...say(0), type: 'agent', status: 'result' };
  store.saveMessages('1', [reply]);
  expect(store.loadMessages('1')).toEqual([reply]);
});

test('a stored message keeps its cards, but none that could not be drawn', () => {
  const storage = new FakeStorage();
  const summary = {
    type: 'summary',
    data: { title: 'Search', items: [{ label: 'Found', value: 3 }] },
  };
  const cards = [summary, { type: 'summary', data: {} }, { type: 'chart', data: {} }, null];
  const message = { id: 'r', type: 'agent', content: 'Done.', timestamp: 0, cards };
  storage.setItem('tindral_task_msgs_v8_ada_1', JSON.stringify([message]));
  const [read] = new ConversationStorage(storage, new FakeArchive(), 'ada').loadMessages('1')!;
  // Arrays must match in length, so this also shows that the other three cards are gone. The
  // number 3 comes back as text.
  expect(read).toMatchObject({
    cards: [{ type: 'summary', data: { items: [{ label: 'Found', value: '3' }] } }],
  });
});
