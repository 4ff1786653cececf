/*
 * Checks how picked files are classified, staged, stored and sent. The tables call the pure
 * helpers directly, while the other tests drive a whole chat through a test window and replace an
 * answer of the main side where a step has to fail. Staging changes its list synchronously, so
 * those checks follow the call at once; storing and sending have to be awaited with settled()
 * first.
 */
import { expect, test } from 'vitest';
import { settled, TestWindow } from '../window-fixture';
import { kindOf } from './file-kinds';
import { formatFileSize } from './types';

/**
 * The name doubles as the content, so every image has base64 of its own and a mix-up on the wire
 * would show.
 */
const image = (name: string) => new File([name], name, { type: 'image/png' });
const pdf = new File(['report'], 'report.pdf', { type: 'application/pdf' });

// A reported type counts only if it is a known one; otherwise the lower-cased ending decides, so
// LEADS.CSV without a type is still text/csv.
test.each([
  ['leads.csv', 'application/vnd.ms-excel', 'text/csv'],
  ['LEADS.CSV', '', 'text/csv'],
  ['photo.bmp', 'image/bmp', undefined],
  ['notes.txt', 'text/plain', undefined],
])('%s, which the system calls %j, is %s', (name, type, mimeType) => {
  expect(kindOf({ name, type })?.mimeType).toBe(mimeType);
});

test.each([
  [1023, '1023 B'],
  [1536, '1.5 KB'],
  [1024 * 1024, '1.0 MB'],
])('%i bytes are %s', (bytes, text) => {
  expect(formatFileSize(bytes)).toBe(text);
});

test('a message takes ten images in their order, or one document', async () => {
  const { chat, clock } = await TestWindow.connected();
  const { files } = chat.composer;
  const names = () => files.staged.value.map(({ file }) => file.name);
  // Two more than the limit: 0.png to 9.png are staged, and the last two are refused one by one.
  const twelve = Array.from({ length: 12 }, (_, index) => `${index}.png`);
  files.add(twelve.map(image));
  expect(names()).toEqual(twelve.slice(0, 10));
  expect(files.error.value).toBe('Maximum 10 images per message');
  await clock.advance(4_000);
  expect(files.error.value).toBeUndefined();

  expect(files.add([pdf])).toBe(false);
  expect(files.error.value).toBe('Remove staged images before attaching a file.');
  for (const { id } of files.staged.value) files.remove(id);
  files.add([pdf]);
  // The PDF replaces the staged report.pdf, then the image is refused because a document is
  // staged. One file was taken, so the answer is true.
  expect(files.add([new File([], 'other.pdf', { type: 'application/pdf' }), image('a.png')])).toBe(
    true,
  );
  expect(names()).toEqual(['other.pdf']);
  expect(files.error.value).toBe('Remove the staged file before attaching images.');
  // One byte over the limit, and without a type, so the ending alone makes it a document.
  files.add([new File([new Uint8Array(5 * 1024 * 1024 + 1)], 'big.pdf')]);
  expect(files.error.value).toBe('File "big.pdf" exceeds the 5 MB limit.');
});

test('files go with the message and stay in its transcript', async () => {
  const { chat, main, open } = await TestWindow.connected();
  chat.composer.files.add([image('a.png'), image('b.png')]);
  expect(chat.composer.submit()).toBe(true);
  expect(chat.composer.files.staged.value).toEqual([]);
  // The message is on show before anything is stored, hence the empty hash.
  expect(chat.transcripts.of(open).value).toMatchObject([{ attachments: [{ hash: '' }, {}] }]);
  await settled();
  const [[text, wire] = []] = main.sentFiles;
  expect(text).toBe('');
  expect(wire).toEqual([
    { mimeType: 'image/png', fileName: 'a.png', content: btoa('a.png') },
    { mimeType: 'image/png', fileName: 'b.png', content: btoa('b.png') },
  ]);
  expect(chat.transcripts.of(open).value).toMatchObject([
    { attachments: [{ hash: `hash of ${btoa('a.png')}`, width: 40 }, { fileName: 'b.png' }] },
  ]);
});

test.each([
  ['storing', 'mediaSave', 'Failed to save attachments. Please try again.'],
  ['sending', 'sendMessage', expect.stringMatching(/^Something unexpected/)],
] as const)('when %s fails, text and files are back in the composer', async (_, step, reason) => {
  const window = await TestWindow.connected();
  const { chat, main } = window;
  main.answers[step] = async () => ({ success: false, error: 'odd' });
  chat.composer.setText('Look');
  chat.composer.files.add([image('a.png')]);
  chat.composer.submit();
  await settled();
  expect(chat.composer.text.value).toBe('Look');
  expect(chat.composer.files.staged.value).toMatchObject([{ file: { name: 'a.png' } }]);
  expect(chat.transcripts.of(window.open).value).toMatchObject([
    { type: 'status', content: reason },
  ]);
});
