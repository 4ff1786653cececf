import { differenceInCalendarDays } from 'date-fns';

/** A day as one speaks of it: "Today", "Yesterday", "Monday", and after a week "Mar 5". */
export function relativeDate(dateText: string, now: Date): string {
  const date = new Date(dateText);
  if (Number.isNaN(date.getTime())) return 'Earlier';
  const days = differenceInCalendarDays(now, date);
  if (days === 0) return 'Today';
  if (days === 1) return 'Yesterday';
  if (days < 7) return date.toLocaleDateString(undefined, { weekday: 'long' });
  return date.toLocaleDateString(undefined, { month: 'short', day: 'numeric' });
}
