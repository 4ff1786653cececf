/*
 * Searches conversations through a whole test window over a fake storage, so that reading,
 * filtering, order and snippets are checked together. Each test fills the storage before it
 * connects the window, then collects what the search yields. The cases cover archived, damaged and
 * not yet stored messages, several scripts, and the cutting of long texts.
 */
import { expect, test } from 'vitest';
import { FakeStorage, settled, TestWindow } from '../window-fixture';
import type { ConversationSearchResult } from './message-search';

async function found(window: TestWindow, query: string): Promise<ConversationSearchResult[]> {
  const results = [];
  for await (const result of window.chat.search(query)) results.push(result);
  return results;
}

/** A conversation as an earlier start has left it. */
function store(storage: FakeStorage, id: string, day: number, ...contents: string[]) {
  const time = new Date(Date.UTC(2029, 0, day)).toISOString();
  // The list is read back first, so that repeated calls add conversations instead of replacing
  // them.
  const tasks = JSON.parse(storage.getItem('tindral_tasks_v8_ada') ?? '[]');
  const task = { id, name: `About ${id}`, createdAt: time, lastMessageAt: time, messageCount: 1 };
  storage.setItem('tindral_storage_version', 'v8');
  storage.setItem('tindral_tasks_v8_ada', JSON.stringify([...tasks, task]));
  const messages = contents.map((content, index) => ({
    id: `${id}-${index}`,
    type: index % 2 ? 'agent' : 'user',
    status: 'result',
    content,
    timestamp: time,
  }));
  const key = `tindral_task_msgs_v8_ada_${id}`;
  storage.setItem(key, JSON.stringify(messages));
  return key;
}

test('what was said is found wherever it lies, the latest first, as it was read', async () => {
  const storage = new FakeStorage();
  store(
    storage,
    'new',
    3,
    'Any news?',
    '## Plan\n\n- Call **Harbor** `Works` on [Monday](https://x.y)',
  );
  // The second message holds the words too, but counts as a heartbeat and is hidden; that is why
  // only old-0 is expected.
  const archived = store(storage, 'old', 1, 'harbor works?', 'HEARTBEAT_OK harbor works');
  store(storage, 'damaged', 2, 'harbor works');
  // This record breaks off inside its JSON although it holds the words: the search must pass over
  // it and still reach the older conversation.
  storage.setItem('tindral_task_msgs_v8_ada_damaged', '[{"content":"harbor works"');
  const window = await TestWindow.connected(storage);
  // From here on the conversation lies in the archive alone, under the key it had in storage.
  window.archive.entries.set(archived, storage.getItem(archived)!);
  storage.removeItem(archived);

  const results = await found(window, 'harbor works');
  expect(results.map(({ messageId }) => messageId)).toEqual(['new-1', 'old-0']);
  expect(results[0]).toMatchObject({
    conversationName: 'About new',
    snippet: 'Plan Call Harbor Works on Monday',
  });
  // Looking is not opening: the archive keeps what it has.
  expect(window.archive.entries.has(archived)).toBe(true);

  // What was said just now isn't stored yet.
  await window.chat.send('The harbor works again');
  await settled();
  expect((await found(window, 'WORKS again'))[0]?.conversationId).toBe(window.open);
});

// A third value is typed in place of the title: "анна" does not occur in "Анны", but "анн" does.
test.each([
  ['李雷', '昨天我和李雷谈过'],
  ['анна', 'Письмо для Анны', 'анн'],
  ['İzmir', 'Leads in İZMIR and İzmir'],
  ['50% (net)', 'They asked for 50% (net) of it'],
])('%s is found in its own script and as it stands', async (query, text, typed = query) => {
  const storage = new FakeStorage();
  store(storage, 'one', 1, text);
  const [result] = await found(await TestWindow.connected(storage), typed);
  expect(result?.snippet).toBe(text);
});

test('a long message shows the words around the place', async () => {
  const storage = new FakeStorage();
  store(storage, 'one', 1, `${'a'.repeat(200)}found${'b'.repeat(25)}`);
  const [result] = await found(await TestWindow.connected(storage), 'found');
  // The match begins at 200, so the cut starts at 150 and gets leading dots. Its end would be 255,
  // past the text's 230 characters, so no dots follow.
  expect(result?.snippet).toBe(`...${'a'.repeat(50)}found${'b'.repeat(25)}`);
});
