import { addDays, eachDayOfInterval, startOfWeek } from 'date-fns';
import type { CalendarEvent } from './events';
import { isSameDay, minutesOf } from './times';

export const DAY_LABELS = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun'] as const;

export const HOUR_HEIGHT = 48;
/** The hours that the week's grid shows. */
export const START_HOUR = 7;
export const END_HOUR = 22;
export const TOTAL_HOURS = END_HOUR - START_HOUR;
const LOWEST_BLOCK = 20;

/** The Monday on or before a day. */
export const mondayOf = (date: Date): Date => startOfWeek(date, { weekStartsOn: 1 });

/** From Monday to Sunday, each at local midnight. */
export function getWeekDays(refDate: Date): Date[] {
  const monday = mondayOf(refDate);
  return eachDayOfInterval({ start: monday, end: addDays(monday, 6) });
}

/** How many days have room side by side; 0 where a list reads better. */
export function getColumnCount(width: number): number {
  if (width < 380) return 0;
  if (width < 550) return 3;
  return width < 700 ? 5 : 7;
}

/** Which day of a week stands first where not all have room: today is among them if it can be. */
export function firstVisibleDay(weekDays: Date[], cols: number, today: Date): number {
  const current = Math.max(
    0,
    weekDays.findIndex((day) => isSameDay(day, today)),
  );
  return Math.max(0, Math.min(current - Math.floor(cols / 2), 7 - cols));
}

/** Where an event stands in its day's column. Outside of the grid's hours it stands at their edge. */
export function eventPosition(event: Pick<CalendarEvent, 'start_time' | 'end_time'>) {
  const { start, end } = minutesOf(event);
  const from = minuteTop(start);
  const height = Math.max(minuteTop(end) - from, LOWEST_BLOCK);
  return { top: Math.min(from, TOTAL_HOURS * HOUR_HEIGHT - height), height };
}

/** In pixels from the top of the grid, within it. */
export function minuteTop(minute: number): number {
  const shown = Math.min(Math.max(minute, START_HOUR * 60), END_HOUR * 60);
  return ((shown - START_HOUR * 60) / 60) * HOUR_HEIGHT;
}
