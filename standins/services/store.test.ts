import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { openStore } from './store';

test('a large document is kept whole, and others get their turn while it is written', async () => {
  const directory = mkdtempSync(join(tmpdir(), 'store-'));
  onTestFinished(() => rmSync(directory, { recursive: true }));
  const people = Array.from({ length: 40_000 }, (_, id) => ({ id, note: 'x'.repeat(200) }));
  const value = {
    empty: {},
    none: null,
    gone: undefined,
    lists: [[], [undefined, '"é\n']],
    people,
  };

  const store = openStore(directory);
  store.document('large', () => value);
  let turns = 0;
  const count = setInterval(() => turns++);
  await store.flush();
  clearInterval(count);
  expect(turns).toBeGreaterThan(5);

  const stored = openStore(directory).document('large', () => ({}));
  expect(stored).toEqual(JSON.parse(JSON.stringify(value)));
});
