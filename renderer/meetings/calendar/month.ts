import { addDays, addWeeks, endOfMonth, startOfDay, startOfMonth } from 'date-fns';
import type { CalendarEvent } from './events';
import { localDateKey } from './times';
import { getWeekDays, mondayOf } from './week';

const FEWEST_WEEKS = 5;

/** The weeks that hold a month, five or six of them, each from Monday. */
export function getMonthGrid(refDate: Date): Date[][] {
  const first = mondayOf(startOfMonth(refDate));
  const last = endOfMonth(refDate);
  const weeks: Date[][] = [];
  for (let monday = first; weeks.length < FEWEST_WEEKS || monday <= last; ) {
    weeks.push(getWeekDays(monday));
    monday = addWeeks(monday, 1);
  }
  return weeks;
}

/** The events of each local date that they touch, by its key ("2025-03-07"). */
export function groupEventsByLocalDate(
  events: readonly CalendarEvent[],
): Map<string, CalendarEvent[]> {
  const byDate = new Map<string, CalendarEvent[]>();
  for (const event of events) {
    const start = new Date(event.start_time);
    // What ends at midnight doesn't touch the day that begins then.
    const end = new Date(Math.max(start.getTime(), Date.parse(event.end_time) - 1));
    for (let day = startOfDay(start); day <= end; day = addDays(day, 1)) {
      const key = localDateKey(day);
      const others = byDate.get(key);
      if (others) others.push(event);
      else byDate.set(key, [event]);
    }
  }
  return byDate;
}
