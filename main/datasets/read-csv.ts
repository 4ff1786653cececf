import { open } from 'node:fs/promises';
import { Readable } from 'node:stream';
import Papa from 'papaparse';

const PREVIEW_ROWS = 5;
/** A stray quote can make one cell of half the file; nobody reads that much of a preview. */
const MAX_CELL_LENGTH = 1000;
/** Small enough that whatever else the process does goes on between two pieces. */
const PIECE_BYTES = 1024 * 1024;

interface CsvStart {
  columns: string[];
  previewRows: string[][];
  rowCount: number;
}

/** Reads a CSV file through, keeping only its first rows; null when it holds nothing. */
export async function readCsvStart(path: string): Promise<CsvStart | null> {
  const kept: string[][] = [];
  let count = 0;
  await new Promise<void>((resolve, reject) => {
    Papa.parse<string[]>(Readable.from(linesOf(path)), {
      delimiter: ',',
      newline: '\n',
      step: ({ data }) => {
        if (data.every((cell) => cell === '')) return;
        if (kept.length <= PREVIEW_ROWS) {
          kept.push(data.map((cell) => cell.slice(0, MAX_CELL_LENGTH)));
        }
        count++;
      },
      complete: () => resolve(),
      error: reject,
    });
  });
  const [columns, ...previewRows] = kept;
  return columns
    ? { columns: columns.map((name) => name.trim()), previewRows, rowCount: count - 1 }
    : null;
}

/** The file's text in pieces, every line break a line feed, without the mark at its beginning. */
async function* linesOf(path: string): AsyncGenerator<string> {
  const file = await open(path);
  let isStart = true;
  let endedInReturn = false;
  for await (const piece of file.createReadStream({
    encoding: 'utf8',
    highWaterMark: PIECE_BYTES,
  }) as AsyncIterable<string>) {
    let text = isStart ? piece.replace(/^\uFEFF/, '') : piece;
    if (endedInReturn && text.startsWith('\n')) text = text.slice(1);
    isStart = false;
    endedInReturn = piece.endsWith('\r');
    const lines = text.replace(/\r\n?/g, '\n');
    // An empty piece would read as the end.
    if (lines) yield lines;
  }
}
