// @vitest-environment happy-dom
import { act, useRef, useState } from 'react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { mount, typeInto } from '../app/page-fixture';
import {
  Button,
  ConfirmDialog,
  Drawer,
  IconButton,
  OutsideLink,
  Palette,
  QueryView,
  SearchField,
  Select,
  SwitchRow,
  useFocusInside,
} from '.';

/**
 * The `!` speaks to the compiler alone: without a match this still gives null, which the tooltip
 * test checks for.
 */
const find = <Found extends HTMLElement>(selector: string) =>
  document.querySelector<Found>(selector)!;

/**
 * Takes the first `input` of the document, so it suits tests that show a single field.
 */
function type(text: string) {
  const input = find<HTMLInputElement>('input');
  typeInto(input, text);
}

/** Presses a key where the focus is, and tells whether something used it. */
function press(key: string, more: KeyboardEventInit = {}): boolean {
  // Unless it is cancelable, `preventDefault` has no effect and the answer would be false
  // throughout; unless it bubbles, listeners on the document would miss it.
  const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...more });
  act(() => void document.activeElement!.dispatchEvent(event));
  return event.defaultPrevented;
}

/**
 * Plays the parent that keeps the text. Without this state the typed text would not come back as
 * `value`, and Enter would search for the old one.
 */
function Search({ onSearch }: { onSearch: (text: string) => void }) {
  const [text, setText] = useState('');
  return <SearchField label="Find" value={text} onChange={setText} onSearch={onSearch} />;
}

test('a search waits for a pause in typing; Enter and clearing do not', () => {
  vi.useFakeTimers();
  const onSearch = vi.fn();
  mount(<Search onSearch={onSearch} />);
  find('input').focus();

  type('a');
  // One millisecond short of the default 300. The second text starts the wait anew, so 598 ms pass
  // without a search, and one more brings 'ac' alone.
  vi.advanceTimersByTime(299);
  type('ac');
  vi.advanceTimersByTime(299);
  expect(onSearch).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(onSearch.mock.lastCall).toEqual(['ac']);

  type('acm');
  // An Enter that belongs to an input method leaves the count at one.
  press('Enter', { isComposing: true });
  expect(onSearch).toHaveBeenCalledOnce();
  press('Enter');
  expect(onSearch.mock.lastCall).toEqual(['acm']);

  expect(press('Escape')).toBe(true);
  expect(onSearch.mock.lastCall).toEqual(['']);
  expect(find<HTMLInputElement>('input').value).toBe('');
  // Nothing is left to clear: the key is free for whoever comes next.
  expect(press('Escape')).toBe(false);
  // The three calls are 'ac', 'acm' and the cleared text. A fourth would mean that the timer
  // started by typing 'acm' had outlived Enter.
  vi.runAllTimers();
  expect(onSearch).toHaveBeenCalledTimes(3);
  vi.useRealTimers();
});

test('a palette is worked with arrows and Enter over all its groups', () => {
  const onChoose = vi.fn();
  const onClose = vi.fn();
  // Records the row's id beside what the palette passes on, so one mock tells which row was chosen
  // and how.
  const row = (id: string) => ({ id, label: id, onChoose: (how: object) => onChoose(id, how) });
  // The empty group in the middle must be stepped over: two presses lead from 'ada' past 'grace'
  // to 'london'.
  const groups = [
    { id: 'people', label: 'People', rows: [row('ada'), row('grace')] },
    { id: 'none', label: 'Lists', rows: [] },
    { id: 'places', rows: [row('london')] },
  ];
  const palette = (shown = groups, query = '') => (
    <Palette
      label="Search"
      placeholder="Find"
      query={query}
      onQueryChange={() => {}}
      groups={shown}
      onClose={onClose}
    />
  );
  const { render } = mount(palette());
  const chosen = () => find('[aria-selected=true]').textContent;

  // What is found first and best is under Enter, however late it comes.
  render(palette(groups.slice(2)));
  render(palette());
  expect(chosen()).toBe('ada');
  press('ArrowDown');
  press('ArrowDown');
  expect(chosen()).toBe('london');
  // A screen reader learns of the chosen row through this attribute while the focus is in the
  // input, so it must hold that row's id.
  expect(find('input').getAttribute('aria-activedescendant')).toBe(find('[aria-selected=true]').id);
  // The last row is the last: no key leads past it.
  press('ArrowDown');
  expect(chosen()).toBe('london');
  // What arrives late before a row doesn't put another one under the next Enter.
  render(palette([{ id: 'late', rows: [row('alan')] }, ...groups]));
  expect(chosen()).toBe('london');
  render(palette());

  press('Enter', { isComposing: true });
  expect(onChoose).not.toHaveBeenCalled();
  press('Enter', { shiftKey: true });
  expect(onChoose).toHaveBeenCalledExactlyOnceWith('london', { shiftKey: true });
  expect(onClose).toHaveBeenCalledOnce();

  // The chosen 'london' is gone, and the choice moves to the last row left, not back to the first.
  render(palette(groups.slice(0, 1)));
  expect(chosen()).toBe('grace');
  // However a query came about, it begins at its first row.
  render(palette(groups, 'a'));
  expect(chosen()).toBe('ada');
  // Without rows Enter has nothing to choose, so the count stays at the one call for 'london'.
  render(palette([]));
  press('Enter');
  expect(document.body.textContent).toContain('Nothing found');
  expect(onChoose).toHaveBeenCalledOnce();
});

test('a query shows its first load, its first failure, and keeps its data when a later load fails', () => {
  const refetch = vi.fn();
  const view = (data: string[] | undefined, error: unknown = null) => (
    <QueryView
      query={{ data, error, isFetching: false, refetch }}
      isEmpty={(rows) => rows.length === 0}
      empty="Nobody yet"
    >
      {(rows) => rows.join()}
    </QueryView>
  );
  const { container, render } = mount(view(undefined));
  expect(find('[role=status]').getAttribute('aria-label')).toBe('Loading');

  render(view(undefined, new Error('fetch failed')));
  // The error's own 'fetch failed' is put into words that a user understands.
  expect(find('[role=alert]').textContent).toContain('lost its connection');
  act(() => find('button').click());
  expect(refetch).toHaveBeenCalledOnce();
  // The load and second failure that follow a press of the button. Nothing here sets the focus:
  // the view itself has to put it on the new button.
  render(view(undefined));
  render(view(undefined, new Error('fetch failed')));
  expect(document.activeElement?.textContent).toBe('Try again');

  render(view(['Ada', 'Grace']));
  expect(container.textContent).toBe('Ada,Grace');
  // With data at hand a failure adds to the rows instead of replacing them, and the pattern below
  // also fixes the order: message, button, rows.
  render(view(['Ada', 'Grace'], new Error('fetch failed')));
  expect(container.textContent).toMatch(/lost its connection.*Try again.*Ada,Grace/);
  render(view([]));
  expect(container.textContent).toBe('Nobody yet');
});

test('a busy button does nothing, but keeps the focus', () => {
  const onSubmit = vi.fn((event) => event.preventDefault());
  const onClick = vi.fn();
  // Sets `disabled` together with `busy`, as a form that locks itself would; the focus must stay
  // even then.
  const form = (busy: string | false) => (
    <form onSubmit={onSubmit}>
      <Button type="submit" busy={busy} disabled={busy !== false} onClick={onClick}>
        Save
      </Button>
    </form>
  );
  const { render } = mount(form(false));
  find('button').focus();
  act(() => find('button').click());
  render(form('Saving…'));
  expect(document.activeElement).toBe(find('button'));
  act(() => find('button').click());
  // Both calls stem from the click before 'Saving…'. The later one must reach neither the handler
  // nor the form.
  expect(onClick).toHaveBeenCalledOnce();
  expect(onSubmit).toHaveBeenCalledOnce();
});

test('a switch that is locked while it works does nothing, but keeps the focus', () => {
  const onChange = vi.fn();
  const row = (isLocked: boolean) => (
    <SwitchRow label="Own key" checked={false} disabled={isLocked} onChange={onChange} />
  );
  const { render } = mount(row(false));
  const control = find('[role=switch]');
  act(() => control.focus());
  act(() => control.click());
  render(row(true));
  act(() => control.click());
  expect(document.activeElement).toBe(control);
  // `checked` stays false in both renders, so a click that got through the lock would add a second
  // `[true]`.
  expect(onChange.mock.calls).toEqual([[true]]);
});

test('a question is answered by its buttons or Escape, not by a click beside it', () => {
  const onCancel = vi.fn();
  const onConfirm = vi.fn();
  const question = (busy: string | false) => (
    <ConfirmDialog
      open
      title="Delete?"
      confirmLabel="Delete"
      busy={busy}
      onConfirm={onConfirm}
      onCancel={onCancel}
    />
  );
  const { render } = mount(question(false));
  // The overlay is found by its place, as the element right before the dialog.
  const overlay = find('[role=alertdialog]').previousElementSibling!;
  // Sends the press and the click, since a dialog could close on either.
  act(() => {
    overlay.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
    overlay.dispatchEvent(new MouseEvent('click', { bubbles: true }));
  });
  expect(onCancel).not.toHaveBeenCalled();
  // An Enter that comes too early must not delete anything.
  expect(document.activeElement?.textContent).toBe('Cancel');
  expect(press('Escape')).toBe(true);
  expect(onCancel).toHaveBeenCalledOnce();

  vi.useFakeTimers();
  // Registered before the next expectations, so the real clock comes back even if one of them
  // fails.
  onTestFinished(() => void vi.useRealTimers());
  // Being busy holds Escape back at first: the count stays at 1, and reaches 2 only after three
  // seconds.
  render(question('Deleting...'));
  press('Escape');
  expect(onCancel).toHaveBeenCalledOnce();
  // Nobody waits for ever.
  act(() => void vi.advanceTimersByTime(3_000));
  press('Escape');
  expect(onCancel).toHaveBeenCalledTimes(2);
  expect(onConfirm).not.toHaveBeenCalled();
});

test('a drawer takes Escape wherever the focus is, and gives the focus back', () => {
  const onClose = vi.fn();
  const page = (open: boolean) => (
    <>
      <button type="button">Row</button>
      <Drawer open={open} onClose={onClose} title="Ada">
        Details
      </Drawer>
    </>
  );
  const { render } = mount(page(false));
  find('button').focus();
  render(page(true));
  // The drawer itself takes the focus.
  expect(document.activeElement).toBe(find('[role=dialog]'));
  render(page(false));
  expect(document.activeElement?.textContent).toBe('Row');

  render(page(true));
  // Puts the focus outside the open drawer, so the key doesn't pass through it on its way up to
  // the document.
  find('button').focus();
  expect(press('Escape')).toBe(true);
  expect(onClose).toHaveBeenCalledOnce();
});

test('an Escape closes a tooltip and, in the same press, what lies under it', async () => {
  const onClose = vi.fn();
  mount(
    <Drawer open onClose={onClose} title="Ada">
      <IconButton label="Edit">e</IconButton>
    </Drawer>,
  );
  act(() => find('[aria-label=Edit]').focus());
  expect(find('[role=tooltip]').textContent).toBe('Edit');
  press('Escape');
  // The tooltip stops the key and sends a copy after a frame and a timeout, so the drawer closes
  // some time after `press` has returned.
  await vi.waitFor(() => expect(onClose).toHaveBeenCalledOnce());
  expect(find('[role=tooltip]')).toBeNull();
});

function Detail() {
  const view = useRef<HTMLElement>(null);
  useFocusInside(view, true);
  // Without a `tabIndex` a section can't take the focus, even from code.
  return <section ref={view} tabIndex={-1} />;
}

test('a detail takes the focus and gives it back, to the panel if its row is gone', () => {
  // `main` is the panel: its `tabIndex` of -1 is what `useFocusInside` looks for among the
  // ancestors when the detail opens.
  const page = (hasRow: boolean, isOpen: boolean) => (
    <main tabIndex={-1}>
      {hasRow && <button type="button">Row</button>}
      {isOpen && <Detail />}
    </main>
  );
  const { render } = mount(page(true, false));
  const row = find('button');
  row.focus();
  render(page(true, true));
  expect(document.activeElement).toBe(find('section'));
  render(page(true, false));
  expect(document.activeElement).toBe(row);

  render(page(true, true));
  // The row goes while the detail is still open, so at the end the remembered opener is no longer
  // visible and `main` gets the focus.
  render(page(false, true));
  render(page(false, false));
  expect(document.activeElement).toBe(find('main'));
});

test.each([
  ['https://example.com/a', true],
  ['mailto:ada@example.com', true],
  ['javascript:alert(1)', false],
  ['http://example.com', false],
  ['file:///etc/passwd', false],
  ['example.com', false],
  [undefined, false],
])('an outside link to %s leads out: %s', (href, leads) => {
  const { container } = mount(<OutsideLink href={href}>Text</OutsideLink>);
  expect(container.textContent).toBe('Text');
  // Gives undefined only if there is no `a` at all, as a link without a target has an empty one. A
  // refused address must therefore leave plain text.
  expect(container.querySelector('a')?.target).toBe(leads ? '_blank' : undefined);
});

test('a select may hold an empty value', () => {
  const options = [
    { value: '', label: 'Everywhere' },
    { value: 'no', label: 'Norway' },
  ];
  mount(<Select label="Country" value="" options={options} onChange={() => {}} />);
  // Shows the option's own label; a value that no option has would leave 'Choose' here.
  expect(find('[role=combobox]').textContent).toBe('Everywhere');
});
