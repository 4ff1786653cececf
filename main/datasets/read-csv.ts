import { readFile } from 'node:fs/promises';
import { readCsvFile } from '../../bridge/shared/csv-file';

const PREVIEW_ROWS = 5;
/** Nobody reads more of a cell in a preview. */
const MAX_CELL_LENGTH = 1000;

interface CsvStart {
  columns: string[];
  previewRows: string[][];
  rowCount: number;
}

/** Reads a CSV file through, keeping only its first rows; null when it holds nothing. */
export async function readCsvStart(path: string): Promise<CsvStart | null> {
  const kept: string[][] = [];
  let count = 0;
  await readCsvFile(await readFile(path), (cells) => {
    if (kept.length <= PREVIEW_ROWS) kept.push(cells.map((cell) => cell.slice(0, MAX_CELL_LENGTH)));
    count++;
  });
  const [columns, ...previewRows] = kept;
  return columns
    ? { columns: columns.map((name) => name.trim()), previewRows, rowCount: count - 1 }
    : null;
}
