/*
 * Runs mergeTracks over pairs of microphone and loudspeaker texts and compares the speakers and
 * times that are left.
 */
import { expect, test } from 'vitest';
import { mergeTracks } from './merge-tracks';

const WORDS = 'We ship the new version.';

// 00:05 and 00:15 lie exactly ten seconds apart, which still counts as an echo. "a b c d" and "a b
// c e" share 3 of 5 distinct words, 0.6, which just reaches the threshold.
test.each([
  [
    'an echo is the other side’s',
    `[00:05] ${WORDS}`,
    `[00:15] we ship the new version`,
    ['Speaker 00:15'],
  ],
  [
    'an echo comes within ten seconds',
    `[00:05] ${WORDS}`,
    `[00:16] ${WORDS}`,
    ['You 00:05', 'Speaker 00:16'],
  ],
  ['3 of 5 words are an echo', '[00:00] a b c d', '[00:00] a b c e', ['Speaker 00:00']],
  ['3 of 6 words are not', '[00:00] a b c d', '[00:00] a b c e f', ['You 00:00', 'Speaker 00:00']],
  [
    'long meetings stay in order',
    '[100:05] a',
    '[99:58] b\n(laughs)',
    ['Speaker 99:58', 'You 100:05'],
  ],
  ['silence says nothing', '[00:00] [BLANK_AUDIO]', '[00:00] [BLANK_AUDIO]\n', []],
  ['one side alone needs no other', '[00:00] a\n[00:04] [BLANK_AUDIO]', '', ['You 00:00']],
  ['words without a time count too', 'just words', '', ['You 00:00']],
])('%s', async (_, mic, sys, expected) => {
  const segments = await mergeTracks({ mic, sys });
  expect(segments.map(({ speaker, timestamp }) => `${speaker} ${timestamp}`)).toEqual(expected);
});
