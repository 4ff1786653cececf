export type JsonObject = Record<string, unknown>;

export function isObject(value: unknown): value is JsonObject {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** What an outside value holds by name: nothing, unless it is an object. */
export const fieldsOf = (value: unknown): JsonObject => (isObject(value) ? value : {});

/** A text that says something. */
export const textIn = (value: unknown): string | undefined =>
  typeof value === 'string' && value ? value : undefined;

/** What a JSON text says; undefined for any other text. */
export function parseJson(text: string | null | undefined): unknown {
  if (typeof text !== 'string') return undefined;
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
