import { rm } from 'node:fs/promises';
import { findWhisper, resolveBin, run } from './programs';
import { endInQuiet, isSilent, secondsOf } from './wav-file';

const CONVERSION_LIMIT_MS = 60_000;
/** A transcription that takes this many times as long as its sound never ends. */
const SLOWEST = 10;
const SHORTEST_LIMIT_MS = 120_000;
/** whisper-cli passes over sound that is shorter than a second. */
const SHORTEST_SOUND_S = 1.2;

interface Piece {
  /** Where in the recording to begin, in seconds. */
  from?: number;
  /** More of it will come: stop between two words. */
  isOpen?: boolean;
}

/**
 * Writes down what is said in a recording, whose files are the pieces of one stream. Each line begins with the minutes and seconds since the
 * recording's beginning, as in "[04:07] Hello there"; `end` is how far it has listened.
 */
export async function transcribeAudio(
  files: [string, ...string[]],
  { from = 0, isOpen = false }: Piece = {},
) {
  const wav = `${files[0].replace(/\.webm$/, '')}.wav`;
  try {
    await convertToWav(files, wav, from, isOpen ? 0 : SHORTEST_SOUND_S);
    if (isOpen) await endInQuiet(wav);
    const seconds = await secondsOf(wav);
    // Where there is no sound, models are given to hearing things.
    if (await isSilent(wav)) return { text: '', end: from + seconds };
    const { program, model } = findWhisper();
    const args = ['-m', model, '-f', wav, '-t', '4', '-l', 'en'];
    if (process.arch !== 'arm64') args.push('--no-gpu');
    const limit = Math.max(SHORTEST_LIMIT_MS, Math.ceil(seconds * 1000 * SLOWEST));
    return { text: readWhisper(await run(program, args, limit), from), end: from + seconds };
  } finally {
    await rm(wav, { force: true }).catch(() => {});
  }
}

async function convertToWav(files: string[], output: string, from: number, shortest: number) {
  const input = files.length > 1 ? `concat:${files.join('|')}` : files[0]!;
  const args = [...(from ? ['-ss', String(from)] : []), '-i', input];
  if (shortest) args.push('-af', `apad=whole_dur=${shortest}`);
  args.push('-ar', '16000', '-ac', '1', '-f', 'wav', '-y', output);
  await run(resolveBin('ffmpeg'), args, CONVERSION_LIMIT_MS);
}

const LOG_LINE = /^(whisper_|ggml_|system_info)/;
const TIMED_LINE = /^\[(\d\d):(\d\d):(\d\d\.\d+) --> \d\d:\d\d:\d\d\.\d+\](.*)$/;

/** The lines that whisper-cli prints, with their times moved by `offset` seconds. */
export function readWhisper(output: string, offset = 0): string {
  const lines: string[] = [];
  for (const line of output.split('\n').map((one) => one.trim())) {
    if (!line || LOG_LINE.test(line)) continue;
    const [, hours, minutes, seconds, words = ''] = TIMED_LINE.exec(line) ?? [];
    if (!hours) lines.push(line);
    else if (words.trim()) {
      const time = Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds) + offset;
      lines.push(`[${timestampOf(time)}] ${words.trim()}`);
    }
  }
  return lines.join('\n');
}

function timestampOf(time: number): string {
  const two = (value: number) => String(Math.floor(value)).padStart(2, '0');
  return `${two(time / 60)}:${two(time % 60)}`;
}
