// @vitest-environment happy-dom
import { act } from 'react';
import { expect, test, vi } from 'vitest';
import { fakeBridge, mount } from '../../../app/page-fixture';
import { AppProvider, useChat } from '../../core';
import { FakeArchive, FakeMain, settled } from '../../core/window-fixture';
import { Unanswered } from './unanswered';

// Vitest lifts this call above the imports, so the factory merely wraps FakeArchive in a function
// and does not need the class until an archive is asked for.
vi.mock('../../core/storage/archive', () => ({ databaseArchive: () => new FakeArchive() }));

/**
 * Overwritten on each render of Page, so the test calls the functions of the latest render.
 */
let chat: ReturnType<typeof useChat>;
function Page() {
  chat = useChat();
  return <Unanswered />;
}

test('what was never answered can be asked again, an order to stop not, and no file is left out', async () => {
  const main = new FakeMain();
  fakeBridge(main.api);
  const { container } = mount(
    <AppProvider userId="ada">
      <Page />
    </AppProvider>,
  );
  await act(() => settled());
  await act(() => chat.send('Find leads'));
  // Still empty, although the last message is the user's: while the agent works, an answer may yet
  // come.
  expect(container.textContent).toBe('');
  await act(() => chat.stop());
  await act(async () => container.querySelector('button')!.click());
  // The click goes through send with the same text, so the question reaches the main process a
  // second time as a message of its own.
  expect(main.sent.map(([text]) => text)).toEqual(['Find leads', 'Find leads']);
  expect(container.textContent).toBe('');
  act(() => main.says(main.sent[1]![1]!, 'r', 'Here they are.', { type: 'result' }));
  act(() => main.runs());
  expect(container.textContent).toBe('');
  await act(() => chat.send('Stop'));
  expect(container.textContent).toBe('');
  const file = new File(['a'], 'a.csv');
  const staged = { id: 'a', kind: 'file', mimeType: 'text/csv', file } as const;
  await act(() => chat.send('Read this', [{ ...staged, base64: Promise.resolve('YQ==') }]));
  await act(() => chat.stop());
  expect(container.textContent).toContain('Send it again with its files');
  // The button would pass on the text alone. A message with attachments therefore gets a sentence
  // in its place, or it would be asked again without its file.
  expect(container.querySelector('button')).toBeNull();
});
