/**
 * Whether a text goes on from an earlier one. Streams ask this of ever longer texts, and comparing
 * two whole strings is many times faster than `startsWith`, which goes character by character.
 */
export function goesOnFrom(text: string, earlier: string): boolean {
  return text.slice(0, earlier.length) === earlier;
}
