/*
 * Checks which names count as panels, and which panels are mounted for an open item and a list of
 * visited ones.
 */
import { expect, test } from 'vitest';
import { mountedPanels } from './panels/panel-area';
import { isPanel } from './panels/panels';

const mounted = (...given: Parameters<typeof mountedPanels>) =>
  mountedPanels(...given).map(([id]) => id);

test('links lead only to panels that exist', () => {
  // Every plain object inherits `toString`, so a check with `in` would let it pass.
  expect(['accounts', 'toString', 'routines'].filter(isPanel)).toEqual(['accounts']);
});

test('visited panels stay, except those that begin anew each time', () => {
  expect(mounted('home', [])).toEqual([]);
  expect(mounted('geo', ['accounts', 'geo'])).toEqual(['accounts', 'geo']);
  expect(mounted('chat', ['accounts', 'geo'])).toEqual(['accounts']);
});
