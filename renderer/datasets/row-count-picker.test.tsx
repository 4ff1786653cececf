// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { mount, press } from '../app/page-fixture';
import { RowCountPicker } from './row-count-picker';

test('a number that is typed takes the place of the one that was chosen, not one behind it', async () => {
  mount(<RowCountPicker value={25} onChange={() => {}} />);
  await press('Custom row count');
  const field = document.activeElement as HTMLInputElement;
  // A selection from 0 to 2 covers both digits, so typing 7 gives 7; a caret at the end would give
  // 257.
  expect([field.value, field.selectionStart, field.selectionEnd]).toEqual(['25', 0, 2]);
});
