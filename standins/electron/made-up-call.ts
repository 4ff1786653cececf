import { execFile } from 'node:child_process';
import { join } from 'node:path';
import { promisify } from 'node:util';

type CallLine = [speaker: 'you' | 'other', words: string];

/** What machines without sound hear: a call with somebody who wants an offer. */
export const madeUpCall: CallLine[] = [
  ['other', 'good morning everybody can you hear me'],
  ['you', 'yes i can hear you very well'],
  ['other', 'our team has thirty people and we need a better plan'],
  ['you', 'what is your budget for this year'],
  ['other', 'our budget is fifty thousand dollars'],
  ['you', 'we can start on the first monday in march'],
  ['other', 'can you send me the contract before monday'],
  ['you', 'yes i will send you the contract on friday'],
  ['other', 'great and i will talk to my manager about the price'],
];

/** These are the voices that small recognisers understand best. */
const VOICES = { you: 'slt', other: 'rms' };
const BETWEEN_LINES_S = 0.8;

/**
 * Speaks a call into two WAV files of the same length, one for each side, each silent while the other
 * speaks. The words may hold letters and blanks only.
 */
export async function speakCall(lines: CallLine[], folder: string) {
  const files = { you: join(folder, 'you.wav'), other: join(folder, 'other.wav') };
  const spoken = lines.map(
    ([speaker, words], index) =>
      `flite=text=${words.replaceAll(' ', '\\ ')}:voice=${VOICES[speaker]},aresample=48000,` +
      `apad=pad_dur=${BETWEEN_LINES_S},asplit[a${index}][b${index}];[b${index}]volume=0[c${index}]`,
  );
  const side = (name: 'you' | 'other') => {
    const parts = lines.map(([speaker], index) => `[${speaker === name ? 'a' : 'c'}${index}]`);
    return `${parts.join('')}concat=n=${lines.length}:v=0:a=1[${name}]`;
  };
  await promisify(execFile)('ffmpeg', [
    ...['-v', 'error', '-y', '-filter_complex', [...spoken, side('you'), side('other')].join(';')],
    ...['-map', '[you]', files.you, '-map', '[other]', files.other],
  ]);
  return files;
}
