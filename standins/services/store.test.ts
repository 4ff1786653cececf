/*
 * Tests the store against real folders, a new one for each test. What was written is checked on
 * the disk or through a second store on the same folder, since the first would answer from memory.
 * `flush` is awaited where a test needs the write to be over, as a change otherwise waits for a
 * timer.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { newFolder } from '../../bridge/shared/folder-fixture';
import { openStore } from './store';

test('a large document is kept whole, and others get their turn while it is written', async () => {
  const directory = newFolder('store');
  // Over 8 million characters of JSON, so more than 120 pieces of 64 Ki, with a chance for the
  // interval below to run between them.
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
  // The file has to mean the same as plain `JSON.stringify`: `gone` is left out, and the
  // `undefined` in the list becomes `null`.
  expect(stored).toEqual(JSON.parse(JSON.stringify(value)));
});

test('what there is no room for is written as soon as there is', async () => {
  const directory = newFolder('store');
  const told = vi.spyOn(console, 'error').mockImplementation(() => {});
  // A folder where the temporary file belongs makes opening that file fail.
  const inItsWay = join(directory, 'notes.json.tmp');
  mkdirSync(inItsWay);
  const store = openStore(directory);
  store.document('notes', () => ({ kept: true }));
  await store.flush();
  expect(told).toHaveBeenCalledOnce();
  rmSync(inItsWay, { recursive: true });
  // The failed write put the name back in the queue and set the timer again, so no further
  // `changed` is needed.
  await expect.poll(() => existsSync(join(directory, 'notes.json')), { timeout: 5000 }).toBe(true);
});

test.each(['{"half', '', 'null'])(
  'a file that holds %j is put aside, and begun anew',
  async (text) => {
    const directory = newFolder('store');
    vi.spyOn(console, 'error').mockImplementation(() => {});
    writeFileSync(join(directory, 'notes.json'), text);
    const store = openStore(directory);
    expect(store.document('notes', () => ({ isNew: true }))).toEqual({ isNew: true });
    await store.flush();
    // The shorter name sorts first, so the new `notes.json` is skipped and the second entry is the
    // old file.
    const [, aside = ''] = readdirSync(directory).sort();
    expect(aside).toContain('notes.json.damaged-');
    expect(readFileSync(join(directory, aside), 'utf8')).toBe(text);
  },
);

test('what can’t be read is no empty file, and a fresh start takes only what is ours', () => {
  const directory = newFolder('store');
  // Reading a folder fails with EISDIR, not ENOENT, so the store throws instead of beginning anew.
  mkdirSync(join(directory, 'notes.json'));
  expect(() => openStore(directory).document('notes', () => ({}))).toThrow('EISDIR');
  rmSync(join(directory, 'notes.json'), { recursive: true });

  for (const name of ['notes.json', 'notes.json.damaged-1', 'holiday.jpg'])
    writeFileSync(join(directory, name), '{}');
  openStore(directory, true);
  expect(readdirSync(directory)).toEqual(['holiday.jpg']);
});
