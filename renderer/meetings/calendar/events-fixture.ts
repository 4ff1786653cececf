import { type CalendarEvent, readEvents } from './events';

/** An event as the backend's answer makes it; times without a zone are local. */
export function event(row: Record<string, unknown>): CalendarEvent {
  return readEvents({ events: [{ id: row.title ?? '1', ...row }] })[0]!;
}

/** One of a certain day, from one hour to another. */
export const at = (from: string, to: string, title = from) =>
  event({ title, start_time: `2025-03-05T${from}`, end_time: `2025-03-05T${to}` });
