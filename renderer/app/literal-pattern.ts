/**
 * Finds any of these texts as they stand, in either letter case. Unlike a search in lower-cased text it
 * tells places in the text itself, whose length can change with the case.
 */
export function literalPattern(texts: readonly string[]): RegExp {
  return new RegExp(texts.map(escaped).join('|'), 'i');
}

const escaped = (text: string) => text.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&');
