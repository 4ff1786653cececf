// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { AppProvider, useChat, useIsThinking, useMessage, useMessageIds } from './index';
import { FakeArchive, FakeMain, settled } from './window-fixture';

const archive = new FakeArchive();
// Vitest hoists this call above the imports. The inner function reads `archive` only when
// `databaseArchive` is called, so the constant is already set by then, and all tests share that
// one instance.
vi.mock('./storage/archive', () => ({ databaseArchive: () => archive }));

const main = new FakeMain();
/**
 * Each render leaves an entry: a row its message id, the list the word 'list'. That makes needless
 * redraws countable.
 */
const redraws: string[] = [];

beforeEach(() => {
  Object.assign(window, { api: main.api });
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
});

function Row({ id }: { id: string }) {
  const message = useMessage(id);
  redraws.push(id);
  return <p>{message?.content}</p>;
}

/**
 * Set while `Transcript` renders, so it is unset until `AppProvider` has opened the chat and draws
 * its children.
 */
let chat: ReturnType<typeof useChat>;
function Transcript() {
  chat = useChat();
  redraws.push('list');
  return useMessageIds().map((id) => <Row key={id} id={id} />);
}

function Thinking() {
  return useIsThinking() ? <b>thinking</b> : null;
}

test('a growing reply redraws its own message only', async () => {
  const root = createRoot(document.body);
  await act(async () => {
    root.render(
      <AppProvider userId="ada">
        <Transcript />
        <Thinking />
      </AppProvider>,
    );
    await settled();
  });
  const id = chat.conversations.activeConversationId.value ?? '';
  await act(() => chat.send('Hello'));
  // The user's own row comes first, then the thinking mark, since no reply has shown a word yet.
  // The first words of `run-1` take the mark away.
  expect(document.body.textContent).toBe('Hellothinking');
  await act(async () => main.says(id, 'run-1', 'Hi'));
  expect(document.body.textContent).toBe('HelloHi');

  // Emptied after the reply's row has appeared, so only the growth from 'Hi' to 'Hi there' is
  // counted. A changed id list would add 'list', a redrawn user row its own id.
  redraws.length = 0;
  await act(async () => main.says(id, 'run-1', 'Hi there'));
  expect(document.body.textContent).toBe('HelloHi there');
  expect(redraws).toEqual(['run-1']);
  await act(async () => root.unmount());
});

test('while old conversations take long to be read, that is said and nothing is written', async () => {
  // Must come before the render: the provider sets its timer for the notice on mounting.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  localStorage.clear();
  // Only the first read is held up, for 60 seconds. At 59 the 10-second notice has long replaced
  // 'A moment', but the children must still be absent; the last second brings them.
  vi.spyOn(archive, 'savedAfter').mockImplementationOnce(
    () => new Promise((resolve) => setTimeout(() => resolve(new Map()), 60_000)),
  );
  const put = vi.spyOn(archive, 'put');
  const root = createRoot(document.body);
  await act(async () =>
    root.render(
      <AppProvider userId="ada" placeholder={(notice) => notice ?? 'A moment'}>
        The chat
      </AppProvider>,
    ),
  );
  expect(document.body.textContent).toBe('A moment');
  await act(() => vi.advanceTimersByTimeAsync(59_000));
  expect(document.body.textContent).toMatch(/still being read/);
  expect([localStorage.length, put.mock.calls.length]).toEqual([0, 0]);
  await act(() => vi.advanceTimersByTimeAsync(1_000));
  expect(document.body.textContent).toBe('The chat');
  await act(async () => root.unmount());
});

test.each([
  ['for a moment', 3],
  ['for good', Infinity],
])('over an archive that can’t be read %s nothing is written', async (_how, failures) => {
  vi.useFakeTimers();
  vi.spyOn(console, 'error').mockReturnValue();
  onTestFinished(() => void vi.useRealTimers());
  localStorage.clear();
  archive.entries.clear();
  const list = 'tindral_tasks_v8_ada';
  const old = { id: 'old', name: 'Just before the crash', messageCount: 1, hasUnread: false };
  await archive.put(list, JSON.stringify([old]), 7);
  // The crash has taken the note of the new version, too.
  localStorage.setItem('tindral_storage_version', 'v6');
  const { savedAfter } = archive;
  let count = 0;
  onTestFinished(() => void Object.assign(archive, { savedAfter }));
  // With 3 failures the fourth call is the first to get through, as 4 > 3; with Infinity none
  // does.
  archive.savedAfter = (save) =>
    ++count > failures ? savedAfter(save) : Promise.reject(new Error('no'));
  const root = createRoot(document.body);
  await act(async () =>
    root.render(
      <AppProvider userId="ada">
        <Transcript />
      </AppProvider>,
    ),
  );
  await act(() => vi.advanceTimersByTimeAsync(40_000));
  // Sending gives the chat something new to save, which is when an unread list could be
  // overwritten.
  await act(() => chat.send('Hello'));
  await act(() => vi.advanceTimersByTimeAsync(3_000));
  const names = chat.conversations.all.value.map(({ name }) => name);
  // 3 gives true, Infinity false. The archived list must keep the old conversation either way,
  // while the copy in `localStorage` may appear only after a successful read.
  const isRead = failures < 10;
  expect(names.includes(old.name)).toBe(isRead);
  expect(archive.entries.get(list)).toContain(old.name);
  expect(localStorage.getItem(list) !== null).toBe(isRead);
  expect(document.body.textContent?.includes('no room left')).toBe(!isRead);
  await act(async () => root.unmount());
});
