import { valueText } from '../../app/words';
import type { DatasetRow } from './records';

/** Whether nothing has been written into a cell; one that says "unknown" has been looked up. */
export function isUnfilled(value: unknown): boolean {
  return value === undefined || value === null || value === '';
}

/** Whether a cell tells nothing. */
export function isEmptyCell(value: unknown): boolean {
  return isUnfilled(value) || (typeof value === 'string' && /^\s*unknown\s*$/i.test(value));
}

const searchTexts = new WeakMap<DatasetRow, string>();

/** The rows in which a cell contains the text. Each row's own text is put together only once. */
export function searchRows(rows: DatasetRow[], text: string): DatasetRow[] {
  if (!text.trim()) return rows;
  const wanted = text.toLowerCase();
  return rows.filter((row) => {
    let content = searchTexts.get(row);
    if (content === undefined) {
      content = Object.values(row.cells).map(valueText).join('\n').toLowerCase();
      searchTexts.set(row, content);
    }
    return content.includes(wanted);
  });
}
