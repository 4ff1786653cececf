import { expect, test } from 'vitest';
import { FakeArchive, FakeStorage, settled, TestWindow } from '../test-window';
import type { AgentMessage, ChatMessage } from '../types';
import { ConversationStorage, initializeStorage } from './storage';
import { StorageRoom } from './storage-room';

const OLD = 'tindral_messages_v7_ada';

function say(index: number): ChatMessage {
  const timestamp = new Date(Date.UTC(2029, 0, 1, 0, index));
  return { id: `m${index}`, type: 'user', content: `Text ${index}`, timestamp };
}
const talk = (length: number) => Array.from({ length }, (_, index) => say(index));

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
  initializeStorage(storage, new FakeArchive());
  expect(storage.entries.has('tindral_tasks_v8_ada')).toBe(isKept);
  expect(storage.entries.has('tindral_task_msgs_v8_ada_1')).toBe(isKept);
  expect(storage.getItem('theme')).toBe('dark');
  expect(storage.getItem('tindral_storage_version')).toBe('v8');
});

test('the previous version’s transcript becomes a conversation', () => {
  const storage = new FakeStorage();
  storage.setItem(OLD, JSON.stringify(talk(150)));
  const [task] = new ConversationStorage(storage, new FakeArchive(), 'ada').loadTasks();
  expect(task).toMatchObject({
    name: 'Previous conversation',
    createdAt: '2029-01-01T00:00:00.000Z',
    lastMessageAt: '2029-01-01T02:29:00.000Z',
    firstUserMessage: 'Text 0',
    messageCount: 150,
  });
  const again = new ConversationStorage(storage, new FakeArchive(), 'ada');
  expect(again.loadTasks()).toEqual([task]);
  expect(again.loadTaskMessages(task?.id ?? '')).toEqual(talk(150).slice(-100));
  expect(storage.entries.has(OLD)).toBe(false);
});

test('the old transcript stays until there is room for its successor', () => {
  const storage = new FakeStorage();
  storage.setItem(OLD, JSON.stringify(talk(20)));
  storage.room = 500;
  const store = new ConversationStorage(storage, new FakeArchive(), 'ada');
  expect(store.loadTasks()).toEqual([]);
  store.saveTasks([]);
  expect(storage.entries.has(OLD)).toBe(true);

  storage.room = Number.POSITIVE_INFINITY;
  expect(store.loadTasks()).toHaveLength(1);
});

test('a full storage gives up what tools answered, in earlier transcripts too', () => {
  const storage = new FakeStorage();
  const store = new ConversationStorage(storage, new FakeArchive(), 'ada');
  const calls = [{ runId: 'r', tool: 'web_fetch', timestamp: 1, output: 'x'.repeat(5_000) }];
  const message: AgentMessage = {
    id: 'r',
    type: 'agent',
    content: 'Read it.',
    timestamp: new Date(0),
    status: 'result',
    toolCalls: calls,
  };
  const lean = { ...message, toolCalls: [{ runId: 'r', tool: 'web_fetch', timestamp: 1 }] };
  storage.room = 6_000;
  expect(store.saveTaskMessages('1', [message])).toBe(true);
  expect(store.loadTaskMessages('1')).toEqual([message]);
  expect(store.saveTaskMessages('2', [message])).toBe(true);
  expect(store.loadTaskMessages('1')).toEqual([lean]);
  expect(store.loadTaskMessages('2')).toEqual([lean]);
});

test('conversations used longest ago make way, and come back whole when opened', async () => {
  const storage = new FakeStorage();
  const archive = new FakeArchive();
  const key = (id: string) => `tindral_task_msgs_v8_ada_${id}`;
  const ids = ['a', 'b', 'c', 'd'];
  const task = { name: 'Old', createdAt: '2029', messageCount: 3, hasUnread: false };
  const tasks = ids.map((id, index) => ({ ...task, id, updatedAt: `202${9 - index}` }));
  storage.setItem('tindral_storage_version', 'v8');
  storage.setItem('tindral_tasks_v8_ada', JSON.stringify(tasks));
  const long = { ...say(0), content: 'x'.repeat(900_000) };
  for (const id of ids) storage.setItem(key(id), JSON.stringify([long]));
  storage.setItem(key('b'), '{"damaged');
  storage.room = 5_000_000;

  const window = new TestWindow(storage, 'ada', {}, archive);
  const { chat, main, clock } = window;
  main.says('a', 'run-1', 'y'.repeat(900_000), { type: 'result' });
  await clock.advance(2_000);
  expect([...archive.entries.keys()]).toEqual([key('d'), key('c')]);
  expect(storage.entries.has(key('a'))).toBe(true);

  // Its agent speaks before it is there again.
  chat.conversations.switchTask('d');
  main.says('d', 'run-2', 'News', { type: 'result' });
  await clock.advance(2_000);
  const said = () => chat.transcripts.of('d').value.map(({ content }) => content.slice(0, 4));
  expect(said()).toEqual(['xxxx', 'News']);
  expect(JSON.parse(storage.getItem(key('d')) ?? '')).toHaveLength(2);
});

test('what finds no room is written once old conversations have moved', async () => {
  const storage = new FakeStorage();
  const store = new ConversationStorage(storage, new FakeArchive(), 'ada', () => {
    throw new Error('Nothing was lost');
  });
  storage.room = 2_000;
  for (const id of ['1', '2', '3', '4']) store.saveTaskMessages(id, talk(8));
  await settled();
  expect(store.loadTaskMessages('4')).toEqual(talk(8));
  expect(store.loadTaskMessages('1')).toBeUndefined();
  expect(await store.fetchTaskMessages('1')).toEqual(talk(8));
});

test('what is said while the archive can’t be read joins the old part later', async () => {
  const storage = new FakeStorage();
  const archive = new FakeArchive();
  const key = 'tindral_task_msgs_v8_ada_1';
  await archive.put(key, JSON.stringify(talk(2)));
  const { get } = archive;
  const start = () => new ConversationStorage(storage, archive, 'ada');
  for (const said of [[say(2)], [say(2), say(3)]]) {
    archive.get = () => Promise.reject(new Error('locked'));
    const store = start();
    store.loadTaskMessages('1');
    await expect(store.fetchTaskMessages('1')).rejects.toThrow('locked');
    store.saveTaskMessages('1', said);
    await new StorageRoom(storage, archive, {
      transcripts: 'tindral_task_msgs_v8_',
      tasks: 'tindral_tasks_v8_',
    }).make();
  }

  archive.get = get;
  storage.setItem('tindral_storage_version', 'v8');
  const task = { id: '1', name: 'Old', createdAt: '2029', messageCount: 4, hasUnread: false };
  storage.setItem('tindral_tasks_v8_ada', JSON.stringify([task]));
  const { chat } = new TestWindow(storage, 'ada', {}, archive);
  const transcript = chat.transcripts.of('1');
  await settled();
  expect(transcript.value).toEqual(talk(4));
  expect(start().loadTaskMessages('1')).toEqual(talk(4));
  expect(archive.entries.size).toBe(0);
});

test('a conversation that could not be read is there when it is opened again', async () => {
  const storage = new FakeStorage();
  const archive = new FakeArchive();
  const task = { name: 'Old', createdAt: '2029', messageCount: 2, hasUnread: false };
  storage.setItem('tindral_storage_version', 'v8');
  storage.setItem('tindral_tasks_v8_ada', JSON.stringify([{ ...task, id: '1' }]));
  await archive.put('tindral_task_msgs_v8_ada_1', JSON.stringify(talk(2)));
  const { get } = archive;
  archive.get = () => Promise.reject(new Error('locked'));
  const { chat, main, clock } = new TestWindow(storage, 'ada', {}, archive);
  chat.conversations.switchTask('1');
  main.says('1', 'run', 'News', { type: 'result' });
  await clock.advance(2_000);
  expect(chat.transcripts.of('1').value).toHaveLength(1);

  archive.get = get;
  chat.conversations.createTask();
  chat.conversations.switchTask('1');
  await settled();
  const said = chat.transcripts.of('1').value.map(({ content }) => content);
  expect(said).toEqual(['Text 0', 'Text 1', 'News']);
  expect(JSON.parse(storage.getItem('tindral_task_msgs_v8_ada_1') ?? '')).toHaveLength(3);
});

test('a conversation leaves local storage only once the archive has it as it is now', async () => {
  const storage = new FakeStorage();
  const archive = new FakeArchive();
  const room = new StorageRoom(storage, archive, { transcripts: 'said_', tasks: 'tasks_' });
  storage.setItem('said_1', 'Hello');
  archive.put = async () => void storage.setItem('said_1', 'Hello again');
  expect(await room.make()).toBe(false);
  archive.put = () => Promise.reject(new Error('disk full'));
  await expect(room.make()).rejects.toThrow('disk full');
  expect(storage.getItem('said_1')).toBe('Hello again');
});

test.each(['{"half', '{}', 'null', '[null, 5, {}]'])('damaged records %s count as none', (text) => {
  const storage = new FakeStorage();
  for (const key of [OLD, 'tindral_tasks_v8_ada', 'tindral_task_msgs_v8_ada_1'])
    storage.setItem(key, text);
  const store = new ConversationStorage(storage, new FakeArchive(), 'ada');
  expect(store.loadTasks()).toEqual([]);
  expect(store.loadTaskMessages('1')).toEqual([]);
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
  const [read] = new ConversationStorage(storage, new FakeArchive(), 'ada').loadTaskMessages('1')!;
  expect(read).toMatchObject({
    cards: [{ type: 'summary', data: { items: [{ label: 'Found', value: '3' }] } }],
  });
});
