import { z } from 'zod';

/** The first of an outside record's fields that holds a text; "" when none does. */
export function textIn(record: Record<string, unknown>, ...fields: string[]): string {
  for (const field of fields) {
    const value = record[field];
    if (typeof value === 'string' && value.trim()) return value;
    if (typeof value === 'number') return String(value);
  }
  return '';
}

/** An id of its kind: "session_1718000000000_k3j9x0". */
export function newId(kind: string, digits = 6, mark = '_'): string {
  const random = Math.random()
    .toString(36)
    .slice(2, 2 + digits);
  return [kind, Date.now(), random || '0'].join(mark);
}

const EARLIEST = new Date('0000-01-01');
const LATEST = new Date('9999-12-31');

/** A time from outside. One of the year 56411, as microseconds give it, could not be read back. */
export const moment = (complaint: string) =>
  z
    .union([z.date(), z.string()], complaint)
    .transform((time) => new Date(time))
    .refine((time) => time >= EARLIEST && time <= LATEST, complaint);

/** The bridge also brings circles and whole numbers without a limit. */
export function isStorable(value: unknown): boolean {
  try {
    JSON.stringify(value);
    return true;
  } catch {
    return false;
  }
}
