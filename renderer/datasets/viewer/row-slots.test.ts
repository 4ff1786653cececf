/*
 * Takes RowSlots through changing lists of rows; row 3 is in all of them, so its slot has to stay
 * the same throughout.
 */
import { expect, test } from 'vitest';
import { RowSlots } from './row-slots';

test('a row keeps its element while it is drawn, and no two rows share one', () => {
  const slots = new RowSlots();
  const before = slots.assign([0, 1, 2, 3]);
  const kept = before.get(3);
  for (const rows of [[3, 4], [3], [2, 3, 4, 5, 6], [90, 91, 3]]) {
    const now = slots.assign(rows);
    expect(now.get(3)).toBe(kept);
    expect(new Set(now.values()).size).toBe(rows.length);
  }
});
