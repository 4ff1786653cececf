import { millisecondsInDay } from 'date-fns/constants';
import { shortDay } from '../../app/relative-time';
import { dateText, plural } from '../../app/words';

/** How many days ago: "Today", "Yesterday", "3d ago", "2w ago", then the day itself. */
export function formatRelativeDate(date: string): string {
  // The backend's clock may be a little ahead: what was just saved is of today.
  const days = Math.max(0, Math.floor((Date.now() - Date.parse(date)) / millisecondsInDay));
  if (Number.isNaN(days)) return '';
  if (days === 0) return 'Today';
  if (days === 1) return 'Yesterday';
  if (days < 7) return `${days}d ago`;
  return days < 30 ? `${Math.floor(days / 7)}w ago` : formatShortDate(date);
}

/** "Mar 5, 2025" */
export const formatDate = (date: string): string =>
  dateText(date, { month: 'short', day: 'numeric', year: 'numeric' });

/** "Mar 5" */
export const formatShortDate = (date: string): string => shortDay(date);

/** "17:30" as "5:30 PM". */
export function formatTime(hhmm: string): string {
  const [hour = 0, minute = 0] = hhmm.split(':').map(Number);
  return `${hour % 12 || 12}:${String(minute).padStart(2, '0')} ${hour >= 12 ? 'PM' : 'AM'}`;
}

/** "1 recipient", "1,200 recipients" */
export const counted = (count: number, what: string): string =>
  `${count.toLocaleString('en-US')} ${plural(count, what)}`;
