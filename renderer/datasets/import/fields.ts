const URL_KEYWORDS = ['url', 'website', 'link'];

/** The column that most likely tells one row from another. */
export function suggestIdentifierIdx(columns: readonly string[]): number {
  const found = columns.findIndex((name) => URL_KEYWORDS.includes(name.trim().toLowerCase()));
  return Math.max(found, 0);
}

/** The number that a text begins with, within what the file has; null when there is none. */
export function readRowCount(text: string, most: number): number | null {
  const count = Number.parseInt(text, 10);
  return Number.isNaN(count) ? null : Math.max(1, Math.min(count, most));
}
