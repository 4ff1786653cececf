/** "1 step", "2 steps" */
export const counted = (count: number, noun: string): string => `${count} ${plural(count, noun)}`;

export const plural = (count: number, noun: string): string => (count === 1 ? noun : `${noun}s`);

/** Tells whether any of some texts holds what is searched for. A blank search fits them all. */
export function searchFor(search: string): (...texts: (string | undefined)[]) => boolean {
  const wanted = search.trim() ? search.toLowerCase() : '';
  return (...texts) => texts.some((text) => text?.toLowerCase().includes(wanted));
}

/** Any value of a record as a text; "" for none. */
export function valueText(value: unknown): string {
  if (value === null || value === undefined) return '';
  return typeof value === 'object' ? JSON.stringify(value) : String(value);
}

export function capitalizeFirst(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1);
}

/** A date as the options say, in English; nothing for what is no date. */
export function dateText(date: string | Date, options: Intl.DateTimeFormatOptions): string {
  const time = new Date(date);
  return Number.isNaN(time.getTime()) ? '' : time.toLocaleString('en-US', options);
}
