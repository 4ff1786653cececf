import { isSameDay as areSameDay, lightFormat } from 'date-fns';
import { dateFormat } from '../../app/date-format';
import type { CalendarEvent } from './events';

type Times = Pick<CalendarEvent, 'start_time' | 'end_time'>;

/** The local time of day, such as "9:05 AM". */
export const formatTime = dateFormat({
  hour: 'numeric',
  minute: '2-digit',
  hour12: true,
});

/** Both times of an event, such as "9:05 AM – 9:30 AM". */
export const formatTimes = ({ start_time, end_time }: Times): string =>
  `${formatTime(start_time)} – ${formatTime(end_time)}`;

/** Minutes and seconds, such as "01:15" or "100:00". */
export function formatElapsed(seconds: number): string {
  const two = (value: number) => String(value).padStart(2, '0');
  return `${two(Math.floor(seconds / 60))}:${two(seconds % 60)}`;
}

export const durationMinutes = (start: string, end: string): number =>
  Math.round((Date.parse(end) - Date.parse(start)) / 60_000);

export const isEventNow = ({ start_time, end_time }: Times, now: Date): boolean =>
  new Date(start_time) <= now && new Date(end_time) > now;

export const isEventPast = ({ end_time }: Times, now: Date): boolean => new Date(end_time) <= now;

/** Whether two moments fall on the same local day. */
export const isSameDay = (a: string | Date, b: string | Date): boolean =>
  areSameDay(new Date(a), new Date(b));

/** The local date, such as "2025-03-07". */
export const localDateKey = (date: string | Date): string =>
  lightFormat(new Date(date), 'yyyy-MM-dd');

/** An hour of the day in a narrow column: "9a", "12p". */
export const hourLabel = (hour: number): string =>
  `${hour % 12 || 12}${hour % 24 < 12 ? 'a' : 'p'}`;

/** Both included. */
export const hoursBetween = (first: number, last: number): number[] =>
  Array.from({ length: last - first + 1 }, (_, index) => first + index);

/** How far into its local day a moment is, by the clock on the wall. */
export function minuteOfDay(time: string | Date): number {
  const date = new Date(time);
  return date.getHours() * 60 + date.getMinutes();
}

/** Where an event lies in the day on which it begins. What goes on past midnight is cut there. */
export function minutesOf({ start_time, end_time }: Times): { start: number; end: number } {
  const start = minuteOfDay(start_time);
  const end = isSameDay(start_time, end_time) ? minuteOfDay(end_time) : 24 * 60;
  // Where clocks are set back meanwhile, an event may end at an earlier time than it began.
  return { start, end: Math.max(start, end) };
}

/** The events that begin on a local day, in their order. */
export function getEventsForDay(events: readonly CalendarEvent[], day: Date): CalendarEvent[] {
  return events
    .filter((event) => isSameDay(event.start_time, day))
    .sort((a, b) => Date.parse(a.start_time) - Date.parse(b.start_time));
}

/** The text of a value that may be HTML, its lines apart. */
export function stripHtml(html: string): string {
  const { body } = new DOMParser().parseFromString(html, 'text/html');
  for (const lineEnd of body.querySelectorAll('br, p, div, li, tr')) lineEnd.append('\n');
  return body.textContent.trim();
}
