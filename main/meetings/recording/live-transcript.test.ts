/*
 * Drives a LiveTranscript with a mocked transcriber whose text names the stretch it was given,
 * then checks how whisper's printed lines are read.
 */
import { expect, test, vi } from 'vitest';
import { LiveTranscript, PIECES_AT_ONCE } from './live-transcript';
import { readWhisper, type transcribeAudio } from './speech-to-text';

type Heard = Awaited<ReturnType<typeof transcribeAudio>>;

test.each([
  ['each piece begins where the last one ended', [60, 120, 125], '0-60 60-120 120-125'],
  ['a piece that failed is part of the next', [60, 'fail', 125], '0-60 60-125'],
  ['a last piece that failed spoils it all', [60, 120, 'fail'], undefined],
])('%s', async (_, outcomes, expected) => {
  const transcribe = vi.fn(async (_files, { from = 0 } = {}): Promise<Heard> => {
    const end = outcomes[transcribe.mock.calls.length - 1];
    if (typeof end !== 'number') throw new Error('No memory');
    return { text: `${from}-${end}`, end };
  });
  const live = new LiveTranscript('a', transcribe);
  // Two full batches make two calls; the third comes from texts(), which ends the recording.
  for (const call of [1, 2]) {
    for (let piece = 0; piece < PIECES_AT_ONCE; piece++) live.grown('mic');
    await vi.waitFor(() => expect(transcribe.mock.results[call - 1]?.type).toBe('return'));
    // Lets catchUp take in the outcome before the next round.
    await new Promise(setImmediate);
  }
  expect((await live.texts())?.mic.replaceAll('\n', ' ')).toBe(expected);
});

test('what whisper prints becomes timed lines', () => {
  const output = `
whisper_init: loading
[00:00:07.999 --> 00:00:09.000]   Hello there
[00:00:10.000 --> 00:00:11.000]
(laughs)
[01:39:50.000 --> 01:39:51.000]  Bye`;
  // 7.999 + 10.5 is 18.499 s, hence 00:18; 5990 + 10.5 is 6000.5 s, hence 100:00.
  expect(readWhisper(output, 10.5)).toBe('[00:18] Hello there\n(laughs)\n[100:00] Bye');
});
