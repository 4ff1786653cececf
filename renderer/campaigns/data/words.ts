import { dayAgo, daysSince, timeAgo } from '../../app/relative-time';
import { capitalizeFirst, dateText, plural } from '../../app/words';

/** How many days ago: "Today", "Yesterday", "3d ago", "2w ago", then the day itself. */
export function lastChanged(date: string): string {
  const days = daysSince(date);
  if (days < 2) return capitalizeFirst(dayAgo(date));
  return days >= 7 && days < 30 ? `${Math.floor(days / 7)}w ago` : timeAgo(date);
}

/** "Mar 5, 2025" */
export const formatDate = (date: string): string =>
  dateText(date, { month: 'short', day: 'numeric', year: 'numeric' });

/** "17:30" as "5:30 PM". */
export function formatTime(hhmm: string): string {
  const [hour = 0, minute = 0] = hhmm.split(':').map(Number);
  return `${hour % 12 || 12}:${String(minute).padStart(2, '0')} ${hour >= 12 ? 'PM' : 'AM'}`;
}

/** "1 recipient", "1,200 recipients" */
export const counted = (count: number, what: string): string =>
  `${count.toLocaleString('en-US')} ${plural(count, what)}`;
