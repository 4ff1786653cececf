import { toCsv } from '../../app/csv';
import type { Dataset } from '../data/records';

/** Offers the rows to the system as a file, as it offers any download. */
export function downloadDatasetCsv(dataset: Dataset): void {
  // Without the mark, spreadsheets take accented letters for something else.
  const file = new Blob([`\uFEFF${datasetToCsv(dataset)}`], { type: 'text/csv;charset=utf-8' });
  const link = document.createElement('a');
  link.href = URL.createObjectURL(file);
  link.download = fileName(dataset.table.name);
  document.body.append(link);
  link.click();
  link.remove();
  URL.revokeObjectURL(link.href);
}

export function datasetToCsv({ columns, rows }: Dataset): string {
  const head = toCsv([columns.map(({ name }) => name)]);
  return `${head}\r\n${toCsv(rows.map(({ cells }) => columns.map(({ id }) => cells[id])))}`;
}

export function fileName(name: string): string {
  return `${name.replace(/[^A-Za-z0-9_-]+/g, '_') || 'dataset'}.csv`;
}
