import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { app } from 'electron';
import { beforeEach, expect, test } from 'vitest';
import { newFolder } from '../../../bridge/shared/folder-fixture';
import { answerMediaRequest } from './media-scheme';
import { downloadMedia, getMediaDir, resolveMedia, saveMedia } from './media-store';

const MB = 1024 * 1024;
/** 2 by 1 pixels. */
const png =
  'iVBORw0KGgoAAAANSUhEUgAAAAIAAAABCAYAAAD0In+KAAAAD0lEQVR4nGP4z8DwHwQBEPgD/U6VwW8AAAAASUVORK5CYII=';
/** The head of a photo of 4 by 2 pixels that is to be turned by a quarter. */
const photo = Buffer.from(
  'ffd8ffe10022457869660000' +
    '4d4d002a00000008000101120003000000010006000000000000' +
    'ffc0001108000200040301220002110103110100',
  'hex',
).toString('base64');

let folder: string;
beforeEach(() => {
  folder = newFolder('media');
  app.setPath('userData', folder);
  app.setPath('downloads', join(folder, 'Downloads'));
});

test('equal files are stored once, whatever they come as, and nothing else is reached', async () => {
  const saved = saveMedia(png, 'image/png');
  expect(saved).toEqual({ hash: expect.any(String), ext: 'png', width: 2, height: 1 });
  expect(saveMedia(`data:image/png;base64,${png}`, 'image/png')).toEqual(saved);
  expect(readdirSync(getMediaDir())).toEqual([`${saved.hash}.png`]);
  expect(resolveMedia(saved.hash, 'png')).toBe(`media://${saved.hash}.png`);
  expect(resolveMedia(saved.hash.toUpperCase(), 'png')).toBeNull();
  expect(statSync(join(getMediaDir(), `${saved.hash}.png`)).mode & 0o777).toBe(0o600);

  writeFileSync(join(folder, 'secret.png'), '');
  expect(resolveMedia('../secret', 'png')).toBeNull();
  expect(await downloadMedia('../secret', 'png', 'mine')).toMatchObject({ success: false });
});

test.each([
  ['a photo as it is shown', photo, 'image/jpeg', [2, 4]],
  ['what is no picture', 'bm8=', 'image/png', [0, 0]],
  ['a document', 'bm8=', 'application/pdf', [0, 0]],
])('the size of %s', (_what, content, type, size) => {
  const { width, height } = saveMedia(content, type);
  expect([width, height]).toEqual(size);
});

test('5 MB are taken, more and other types are refused', () => {
  const bytes = (count: number) => Buffer.alloc(count).toString('base64');
  expect(saveMedia(bytes(5 * MB), 'text/csv').ext).toBe('csv');
  expect(() => saveMedia(bytes(5 * MB + 1), 'text/csv')).toThrow('File exceeds 5 MB limit');
  expect(() => saveMedia(png, 'image/jpg')).toThrow('Unsupported MIME type: image/jpg');
});

test.each([
  ['report.pdf', 'report (2).pdf'],
  ['../../notes', 'notes'],
  ['C:\\files\\a.pdf', 'a.pdf'],
  ['..', 'file.pdf'],
])('%s is downloaded as %s, beside what is there', async (fileName, saved) => {
  const { hash } = saveMedia('aGVsbG8=', 'application/pdf');
  await downloadMedia(hash, 'pdf', 'report.pdf');
  writeFileSync(join(folder, 'Downloads', 'report (1).pdf'), 'mine');
  const result = await downloadMedia(hash, 'pdf', fileName);
  if (!result.success) throw new Error(result.error);
  expect(basename(result.destPath)).toBe(saved);
  expect(readFileSync(join(folder, 'Downloads', saved), 'utf8')).toBe('hello');
});

test('media addresses show stored files and nothing else', async () => {
  const { hash } = saveMedia(png, 'image/png');
  const answer = await answerMediaRequest(`media://${hash}.png/`);
  expect(answer.headers.get('content-type')).toBe('image/png');
  expect(Buffer.from(await answer.arrayBuffer()).toString('base64')).toBe(png);
  const status = async (name: string) => (await answerMediaRequest(`media://${name}`)).status;
  expect(await status('nothing')).toBe(400);
  expect(await status(`${hash}.png/..%2f..%2fsecret.png`)).toBe(400);
  expect(await status(`${hash}.gif`)).toBe(404);
});
