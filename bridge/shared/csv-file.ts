import { setImmediate } from 'node:timers/promises';
import { decodeText } from './decode-text';

/** Small enough that whatever else the process does goes on between two pieces. */
const PIECE_LENGTH = 1024 * 1024;
/** Each one is drawn when the user looks at the file, and no export has as many. */
const MAX_COLUMNS = 1000;

/**
 * Reads a CSV file row by row; rows of nothing are left out. What would come in wrongly is refused
 * with a sentence for whoever chose the file.
 */
export async function readCsvFile(bytes: Uint8Array, onRow: (cells: string[]) => void) {
  const text = decodeText(bytes).replace(/\r\n?/g, '\n');
  // An Excel file, or UTF-16 without its mark.
  if (text.includes('\0')) throw new Error(NO_TEXT);
  // A line for Excel alone, which some programs write first.
  const [hint = '', named] = /^sep=([,;\t])\n/i.exec(text) ?? [];
  const separator = named ?? separatorOf(text);
  let heads: string[] | undefined;
  let nextPause = PIECE_LENGTH;
  let start = hint.length;
  while (start < text.length) {
    const row = readRow(text, start, separator);
    const line = () => text.slice(0, start).split('\n').length;
    if (!row) throw new Error(brokenQuotes(line()));
    const { cells, end } = row;
    if (cells.some((cell) => cell !== '')) {
      heads ??= cells;
      if (heads.length > MAX_COLUMNS) throw new Error(tooManyColumns(heads.length));
      if (cells.slice(heads.length).some((cell) => cell.trim())) {
        throw new Error(heads[0] === 'Notes:' ? LINKEDIN_LIST : tooWide(line()));
      }
      onRow(cells);
    }
    start = end + 1;
    if (start > nextPause) {
      nextPause = start + PIECE_LENGTH;
      await setImmediate();
    }
  }
}

/** Whichever of the usual signs stands most often between the heads of the columns. */
function separatorOf(text: string): string {
  const [heads = ''] = text
    .slice(0, PIECE_LENGTH)
    .replace(/^\n+|"[^"]*"/g, '')
    .split('\n');
  const count = (sign: string) => heads.split(sign).length;
  return [',', ';', '\t'].reduce((best, sign) => (count(sign) > count(best) ? sign : best));
}

/** The cells from `start` to the end of their row; nothing where the quotation marks make no sense. */
function readRow(text: string, start: number, separator: string) {
  const border = new RegExp(`[${separator}\n]|$`, 'g');
  const opening = / *"/y;
  const cells: string[] = [];
  let at = start;
  for (;;) {
    opening.lastIndex = at;
    const isQuoted = opening.test(text);
    const quoted = isQuoted ? readQuoted(text, opening.lastIndex) : { cell: '', end: at };
    if (!quoted) return undefined;
    border.lastIndex = quoted.end;
    const end = border.exec(text)!.index;
    const behind = text.slice(quoted.end, end);
    const rest = isQuoted && !behind.trim() ? '' : behind;
    // A name may go on behind its quotation marks; one that began in another line was never closed.
    if (rest && quoted.cell.includes('\n')) return undefined;
    cells.push(quoted.cell + rest);
    if (text[end] !== separator) return { cells, end };
    at = end + 1;
  }
}

/** What stands from `start` to the quotation mark that closes it; two in a row are one of the text. */
function readQuoted(text: string, start: number) {
  let cell = '';
  for (let from = start; ; ) {
    const close = text.indexOf('"', from);
    if (close < 0) return undefined;
    cell += text.slice(from, close);
    if (text[close + 1] !== '"') return { cell, end: close + 1 };
    cell += '"';
    from = close + 2;
  }
}

const NO_TEXT =
  'This file is no CSV file, whatever its name says, or was saved in a way that can\'t be read. Save it as "CSV UTF-8" in your spreadsheet program, and pick it again.';

const brokenQuotes = (line: number) =>
  `This file is damaged: the quotation marks in the row that begins in line ${line} don't match. Correct them, or save the file anew in your spreadsheet program, and pick it again.`;

const tooWide = (line: number) =>
  `The row that begins in line ${line} has more cells than there are columns in the file's first row. Correct it, or save the file anew in your spreadsheet program, and pick it again.`;

const tooManyColumns = (count: number) =>
  `This file has too many columns: ${count}, and at most ${MAX_COLUMNS} can be read. Delete those that you don't need and pick it again.`;

const LINKEDIN_LIST =
  'This is the list of your LinkedIn connections. Bring it in under Accounts with "Import", beside the LinkedIn sign, as the ZIP file that LinkedIn gave you.';
