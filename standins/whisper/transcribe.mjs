// Takes the place of whisper-cli where that and its model can't be had: the same arguments and the same
// lines, with the recognition of pocketsphinx. It wants clear speech in English.
import { spawn } from 'node:child_process';
import { pathToFileURL } from 'node:url';

/** A pause as long as this ends a line, and so does a line that has become this long. */
const PAUSE_S = 0.6;
const LONGEST_LINE_S = 12;

/** @typedef {{ text: string, start: number, end: number }} Word */

/**
 * @param {string} output what pocketsphinx prints: a sentence, then its words with their times
 * @returns {Word[]}
 */
function readWords(output) {
  return output.split('\n').flatMap((line) => {
    const [, text = '', start, end] = /^(\S+) (\d+\.\d+) (\d+\.\d+) \d+\.\d+$/.exec(line) ?? [];
    // "<sil>" and "[NOISE]" are sounds; "to(3)" is one of the ways to say "to".
    const isWord = /^[a-z]/i.test(text);
    return isWord
      ? [{ text: text.replace(/\(\d+\)$/, ''), start: Number(start), end: Number(end) }]
      : [];
  });
}

/** @returns {string[]} the lines that whisper-cli would print */
export function linesOf(/** @type {Word[]} */ words) {
  /** @type {Word[]} */
  const lines = [];
  for (const word of words) {
    const line = lines.at(-1);
    const goesOn =
      line && word.start - line.end < PAUSE_S && word.end - line.start < LONGEST_LINE_S;
    if (goesOn) Object.assign(line, { text: `${line.text} ${word.text}`, end: word.end });
    else lines.push({ ...word });
  }
  if (lines.length === 0) lines.push({ text: '[BLANK_AUDIO]', start: 0, end: 0 });
  return lines.map(({ text, start, end }) => `[${clock(start)} --> ${clock(end)}]   ${text}`);
}

function clock(/** @type {number} */ seconds) {
  return new Date(seconds * 1000).toISOString().slice(11, 23);
}

function main() {
  const args = process.argv.slice(2);
  const file = args[args.indexOf('-f') + 1];
  if (!args.includes('-f') || !file) {
    console.error('whisper-cli -f FILE: a WAV file of 16 kHz with one channel');
    process.exit(2);
  }
  const options = ['-infile', file, '-time', 'yes', '-logfn', '/dev/null'];
  const recogniser = spawn('pocketsphinx_continuous', options, {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  process.once('SIGTERM', () => recogniser.kill());
  let output = '';
  recogniser.stdout.setEncoding('utf8').on('data', (/** @type {string} */ text) => {
    output += text;
  });
  recogniser.once('error', (error) => {
    console.error(`pocketsphinx can't be run: ${error.message}`);
    process.exit(1);
  });
  recogniser.once('close', (code) => {
    if (code === 0) console.log(`\n${linesOf(readWords(output)).join('\n')}`);
    process.exitCode = code ?? 1;
  });
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) main();
