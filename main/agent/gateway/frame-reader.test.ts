import { expect, test } from 'vitest';
import { FrameReader } from './frame-reader';

const step = (text: string, more: object = {}, runId = 'r') => ({
  type: 'event',
  event: 'agent',
  payload: { runId, stream: 'assistant', data: { text }, sessionKey: 'text', ...more },
});
const read = (reader: FrameReader, frame: object) =>
  reader.read(Buffer.from(JSON.stringify(frame)));

test('a growing text reads as it was sent, wherever a step ends', () => {
  const reader = new FrameReader();
  const pieces = [
    'So',
    ' "it"',
    ' C:\\',
    '\\"',
    '"',
    '\n',
    'Zürich, 東京 ',
    '🚲',
    '\ud83d',
    '\udeb2',
    '","text":"',
  ];
  let text = '';
  for (const [seq, piece] of pieces.entries()) {
    text += piece;
    const frame = step(text, { seq });
    // Half a character is written in another way than the whole.
    const goesOn = seq > 0 && piece !== '\udeb2';
    expect(read(reader, frame)).toEqual({ frame, goesOn });
  }
  for (const other of [step('Another turn'), step('Another turn and run', {}, 'r2')]) {
    expect(read(reader, other)).toEqual({ frame: other, goesOn: false });
  }
});

test.each([
  [{ type: 'res', id: '1', ok: true, payload: { text: 'Words' } }],
  [step('Words', { stream: 'tool', data: { result: { text: 'Words' } } })],
  [{ ...step('Words'), payload: { note: { text: 'Words' }, ...step('More words').payload } }],
  [{ type: 'event', event: 'agent', payload: null, text: 'Words' }],
])('a text that is no reply is read with the rest: %j', (frame) => {
  const reader = new FrameReader();
  read(reader, step('Words'));
  expect(read(reader, frame)).toEqual({ frame, goesOn: false });
  expect(() => reader.read(Buffer.from('{"text":"Words'))).toThrow(SyntaxError);
});
