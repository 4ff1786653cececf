import Papa from 'papaparse';

interface Options {
  newline?: string;
  /** The signs, as in a regular expression, with which a cell begins that a spreadsheet would run. */
  formulaSigns?: string;
}

/** Rows as CSV text. What a spreadsheet would run as a formula is written so that it stays a text. */
export function toCsv(
  rows: readonly (readonly unknown[])[],
  { newline = '\r\n', formulaSigns = '=+\\-@\\t\\r' }: Options = {},
): string {
  const cells = rows.map((row) => row.map(toText));
  // A negative number is no formula.
  const escapeFormulae = new RegExp(`^(?!-\\d+(\\.\\d+)?$)[${formulaSigns}]`);
  return Papa.unparse(cells, { newline, escapeFormulae });
}

/** Lists and records have no other form that can be read back. */
function toText(value: unknown): unknown {
  return typeof value === 'object' && value !== null ? JSON.stringify(value) : value;
}
