import { errorOf } from '../answers';

/** Sends one request to the backend and yields its answer's payload; fails with the reason. */
export async function call(method: string, path: string, body?: unknown): Promise<unknown> {
  const result = await window.api.tindral.apiProxy(method, path, body);
  if (!result.success) throw errorOf(result);
  return result.data;
}

export type Values = Record<string, unknown>;

/** An id as one segment of a path, whatever it holds. */
export function segment(id: string): string {
  // Encoding leaves dots alone, and a segment of dots alone would name another path.
  if (/^\.*$/.test(id)) throw new Error(`Not an id: "${id}"`);
  return encodeURIComponent(id);
}

/** A form-encoded query, with its "?", of the values that are given; nothing when none is. */
export function query(values: Record<string, string | number | undefined>): string {
  const given = Object.entries(values).filter(([, value]) => value !== undefined && value !== '');
  const encoded = new URLSearchParams(given.map(([name, value]) => [name, String(value)]));
  return given.length > 0 ? `?${encoded}` : '';
}
