import Papa from 'papaparse';

interface Options {
  newline?: string;
  /** What a cell begins with that a spreadsheet would run. */
  formula?: RegExp;
}

/** Rows as CSV text. What a spreadsheet would run as a formula is written so that it stays a text. */
export function toCsv(
  rows: readonly (readonly unknown[])[],
  { newline = '\r\n', formula = /^[=+\-@\t\r]/ }: Options = {},
): string {
  const cells = rows.map((row) => row.map(toText));
  return Papa.unparse(cells, { newline, escapeFormulae: formula });
}

/** Lists and records have no other form that can be read back. */
function toText(value: unknown): unknown {
  return typeof value === 'object' && value !== null ? JSON.stringify(value) : value;
}
