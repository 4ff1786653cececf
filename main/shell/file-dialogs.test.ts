/*
 * Drives the save, open and read functions with prepared dialog answers, in a home folder made
 * anew for each test. The order of steps matters in the reading test, because a file becomes
 * readable only once `openFile` has returned it.
 */
import { mkdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { newFolder } from '../../bridge/shared/folder-fixture';
import { openFile, readChosenFile, saveFile } from './file-dialogs';

let root: string;
let home: string;
/**
 * Sets what the dialog of this kind gives back: a path, a list of paths, or null for a cancel.
 */
const answer = (kind: string, value: unknown) =>
  writeFileSync(join(root, 'answers'), JSON.stringify({ kind, answer: value }));

beforeEach(() => {
  root = newFolder('dialogs');
  home = join(root, 'home');
  mkdirSync(home);
  vi.stubEnv('HOME', home);
  vi.stubEnv('TINDRAL_DIALOG_ANSWERS', join(root, 'answers'));
});
afterEach(() => {
  vi.unstubAllEnvs();
});

test('a text goes where the user says, or nowhere', async () => {
  const filters = [{ name: 'CSV', extensions: ['csv'] }];
  answer('showSaveDialog', join(home, 'people'));
  expect(await saveFile('name\nÄda', 'contacts.csv', filters)).toEqual({ success: true });
  // `saveFile` writes to the path it is given, so the extension comes from the dialog.
  expect(readFileSync(join(home, 'people.csv'), 'utf8')).toBe('name\nÄda');

  answer('showSaveDialog', null);
  expect(await saveFile('', 'x')).toEqual({ success: false, error: 'Save cancelled' });
  // A folder can't be written as a file; the failure must come back as a result, not as an
  // exception.
  answer('showSaveDialog', home);
  expect(await saveFile('', 'x')).toMatchObject({ success: false });
});

test('only a file that the user chose can be read, and at most its first megabyte', async () => {
  const file = join(home, 'skills.tindral');
  writeFileSync(file, '{}');
  // The file lies in the home folder, so it is refused only because nobody has chosen it yet.
  expect(readChosenFile(file)).toMatchObject({ error: expect.stringContaining('Access denied') });

  answer('showOpenDialog', [file]);
  expect(await openFile()).toEqual({
    success: true,
    paths: [{ name: 'skills.tindral', path: file }],
  });
  expect(readChosenFile(file)).toEqual({ content: '{}', truncated: false });
  writeFileSync(file, 'x'.repeat(2 * 1024 * 1024));
  expect(readChosenFile(file)).toEqual({ content: 'x'.repeat(1024 * 1024), truncated: true });

  rmSync(file);
  writeFileSync(join(root, 'elsewhere'), 'not for the page');
  // The chosen name is unchanged but now leads out of the home folder, and it is the target that
  // counts.
  symlinkSync(join(root, 'elsewhere'), file);
  expect(readChosenFile(file)).toMatchObject({ error: expect.stringContaining('Access denied') });

  answer('showOpenDialog', null);
  expect(await openFile()).toEqual({ success: false, error: 'No file selected' });
});
