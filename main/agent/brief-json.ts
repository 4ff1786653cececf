/**
 * The first `limit` characters of a value's JSON text, for logs and keys. Long texts and lists are
 * cut before they are written out, so that the cost doesn't grow with the value.
 */
export function briefJson(value: unknown, limit: number): string {
  let left = limit;
  const cut = (_key: string, part: unknown) => {
    if (left <= 0) return undefined;
    if (Array.isArray(part)) return part.length > limit ? part.slice(0, limit) : part;
    left -= 1;
    if (typeof part !== 'string') return part;
    const text = part.slice(0, left);
    left -= text.length;
    return text;
  };
  try {
    return JSON.stringify(value, cut)?.slice(0, limit) ?? '';
  } catch {
    return '';
  }
}

/** The same for a value that may be a text already: a text stays as it is. */
export function briefText(value: unknown, limit: number): string {
  return typeof value === 'string' ? value.slice(0, limit) : briefJson(value, limit);
}
