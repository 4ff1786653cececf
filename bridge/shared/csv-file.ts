import { Readable } from 'node:stream';
import Papa from 'papaparse';
import { decodeText } from './decode-text';

/** Small enough that whatever else the process does goes on between two pieces. */
const PIECE_LENGTH = 1024 * 1024;

/**
 * Reads a CSV file row by row; rows of nothing are left out. What would come in wrongly is refused
 * with a sentence for whoever chose the file.
 */
export async function readCsvFile(bytes: Uint8Array, onRow: (cells: string[]) => void) {
  const text = decodeText(bytes).replace(/\r\n?/g, '\n');
  let line = 1;
  let isFirst = true;
  await new Promise<void>((resolve, reject) => {
    Papa.parse<string[]>(Readable.from(piecesOf(text)), {
      delimiter: ',',
      newline: '\n',
      step: ({ data, errors }, parser) => {
        const problem =
          errors.length > 0 ? brokenQuotes(line) : isFirst ? wrongSeparator(data) : undefined;
        if (problem) {
          reject(new Error(problem));
          return parser.abort();
        }
        line += data.reduce((count, cell) => count + cell.split('\n').length - 1, 1);
        if (data.every((cell) => cell === '')) return;
        isFirst = false;
        onRow(data);
      },
      complete: () => resolve(),
      error: reject,
    });
  });
}

function* piecesOf(text: string) {
  for (let start = 0; start < text.length; start += PIECE_LENGTH) {
    yield text.slice(start, start + PIECE_LENGTH);
  }
}

const brokenQuotes = (line: number) =>
  `This file is damaged: the quotation marks in the row that begins in line ${line} don't match. Correct them, or save the file anew in your spreadsheet program, and pick it again.`;

function wrongSeparator([only = '', ...others]: string[]): string | undefined {
  const found = others.length === 0 && /[;\t]/.exec(only)?.[0];
  if (!found) return undefined;
  return `This file has ${found === ';' ? 'semicolons' : 'tabs'} between its columns instead of commas. Save it as CSV with commas and pick it again: Google Sheets always writes commas, and Excel does once your system's list separator is a comma.`;
}
