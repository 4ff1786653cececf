// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { SAVE_CANCELLED } from '../../../bridge/dialog';
import { fakeBridge } from '../../app/page-fixture';
import { exportConnections } from './export-connections';

/** A backend with `total` connections that gives at most 100 a page, and none from `end` on. */
function backend(total: number, { end = total, error = '' } = {}) {
  // The spy keeps the text it was given, from which the test reads the finished CSV.
  const saveFile = vi.fn(async (_content: string) =>
    error ? { success: false as const, error } : { success: true as const },
  );
  const apiProxy = async (_method: string, path: string) => {
    const offset = Number(new URLSearchParams(path.split('?')[1]).get('offset') ?? 0);
    // With an `end` of 120, offset 0 gives 100 rows, offset 100 gives 20 and offset 120 gives
    // none, although `total` still promises 250.
    const length = Math.max(0, Math.min(100, end - offset));
    const connections = Array.from({ length }, (_, index) => ({
      id: offset + index,
      full_name: `P${offset + index}`,
      title: '|x',
      company: 'a, "b"',
    }));
    return { success: true as const, data: { connections, total } };
  };
  fakeBridge({ tindral: { apiProxy }, dialog: { saveFile } });
  return saveFile;
}

// Each case lists the backend's total, its options, the rows expected in the file and a part of
// the note, if one is due.
test.each([
  [250, {}, 250, undefined],
  [50_001, {}, 50_000, 'Export limited to the first 50,000 of 50,001 connections.'],
  [250, { end: 120 }, 120, 'Only 120 of 250 connections could be read.'],
  [1, { error: SAVE_CANCELLED }, 1, undefined],
])('of %i connections (%j), %i are saved', async (total, options, saved, note) => {
  const saveFile = backend(total, options);
  const said = await exportConnections(() => {});
  if (note) expect(said).toContain(note);
  else expect(said).toBeUndefined();
  const [head, first, ...others] = saveFile.mock.calls[0]![0].split('\n');
  expect(head).toBe('Name,Title,Company,Email,LinkedIn URL,Connected On');
  // The leading pipe gets an apostrophe so that it isn't read as a formula, the inner quotes are
  // doubled, and the three fields the backend left out become empty cells.
  expect(first).toBe(`P0,"'|x","a, ""b""",,,`);
  // Header and first row are already taken off, so 250 saved connections leave 249 lines. A
  // newline at the end would show up as one too many.
  expect(others).toHaveLength(saved - 1);
});

test('a file that can’t be written is told of', async () => {
  backend(1, { error: 'The disk is full' });
  await expect(exportConnections(() => {})).rejects.toThrow('The disk is full');
});
