// @vitest-environment happy-dom
import { act, useState } from 'react';
import { expect, test, vi } from 'vitest';
import { fakeBridge, mount, typeInto } from '../../app/page-fixture';
import { useSlashMenu } from './use-slash-menu';

const onRun = vi.fn();
const onInsert = vi.fn();

/**
 * Holds the text as state, as a real form would, because the hook compares the text of one render
 * with that of the last to restart the list and to lift a dismissal.
 */
function Field() {
  const [text, setText] = useState('');
  const slash = useSlashMenu({ text, isEnabled: true, onRun, onInsert });
  return (
    <>
      {slash.menu}
      <input
        {...slash.fieldProps}
        value={text}
        onChange={(event) => setText(event.target.value)}
        onKeyDown={slash.onKeyDown}
      />
    </>
  );
}

test('the menu runs the row that is picked, inserts its text, or steps aside', async () => {
  const skill = (id: string, name: string, author = 'tindral', description = '') => ({
    id,
    name,
    author,
    description,
    category: 'Custom',
  });
  const shipped = ['1', '2', '3', '4', '5', '6'].map((id) => skill(id, `Search ${id}`));
  const own = [skill('a', 'Digest', 'user', 'New leads'), skill('b', 'Digest', 'user')];
  const list = [
    ...shipped,
    ...own,
    skill('c', 'Leads (Custom)', 'user'),
    skill('d', 'Leads'),
    skill('e', 'Early birds'),
  ];
  fakeBridge({ skills: { list: async () => list as never } });
  const { container } = mount(<Field />);
  const input = container.querySelector('input')!;
  const write = (text: string) => act(async () => typeInto(input, text));
  /** Whether the menu used the key, so that nobody else may. */
  const press = (key: string, more = {}) =>
    act(async () => {
      // Must be cancelable, or defaultPrevented would stay false even when the menu used the key.
      const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...more });
      input.dispatchEvent(event);
      return event.defaultPrevented;
    });
  const rows = () => container.querySelectorAll('[role="option"]').length;

  await write('/');
  // All eleven skills fit a lone "/" and rank alike, so the list keeps its order and is cut to
  // six.
  expect([rows(), container.querySelector('[role="option"]')?.textContent]).toEqual([
    6,
    '/search-1',
  ]);
  await write('/dig');
  expect(rows()).toBe(2);
  await press('ArrowDown');
  expect(await press('Enter')).toBe(true);
  // Both skills named Digest match; the arrow moves from the first to the second, whose id is b.
  expect(onRun).toHaveBeenCalledWith(expect.objectContaining({ id: 'b' }));
  await press('ArrowDown');
  await press('Enter', { shiftKey: true });
  expect(onInsert).toHaveBeenCalledWith('Run the Digest skill');

  expect(await press('Escape')).toBe(true);
  // The menu is already closed, so the key is left for others to use.
  expect(await press('Escape')).toBe(false);
  await write('/dige');
  // The text still begins with "/", so the dismissal holds although Digest would match. Only
  // emptying the field, as the next step does, lifts it.
  expect([rows(), await press('Enter')]).toEqual([0, false]);
  await write('');
  await write('/leads');
  // "Leads" has exactly the typed shortcut and overtakes "Leads (Custom)", which stands before it
  // in the list. The third row is the Digest whose description says "New leads".
  expect([rows(), container.querySelector('[role="option"]')?.textContent]).toEqual([3, '/leads']);
  // "Search 1" to "Search 6" only hold it.
  await write('/ear');
  // Seven skills match and this one is last in the list, so it is shown only because ranking
  // happens before the cut to six.
  expect(container.querySelector('[role="option"]')?.textContent).toBe('/early-birds');
  await write('/nothing');
  // A menu without rows still counts as open: Enter passes through, but Escape is used to dismiss
  // it.
  expect([rows(), await press('Enter'), await press('Escape')]).toEqual([0, false, true]);
});
