import { millisecondsInDay, millisecondsInHour, millisecondsInMinute } from 'date-fns/constants';
import { dateText } from './words';

/** How long ago something happened: "5m ago", and after so many days what `later` says, as a rule "Mar 5". */
export function timeAgo(
  date: string | null | undefined,
  days = 30,
  later: (time: Date) => string = shortDay,
): string {
  const time = new Date(date || Number.NaN);
  if (Number.isNaN(time.getTime())) return '';
  const age = Date.now() - time.getTime();
  if (age < millisecondsInMinute) return 'just now';
  if (age < millisecondsInHour) return `${Math.floor(age / millisecondsInMinute)}m ago`;
  if (age < millisecondsInDay) return `${Math.floor(age / millisecondsInHour)}h ago`;
  return age < days * millisecondsInDay ? `${daysSince(time)}d ago` : later(time);
}

/** The day alone: "today", "yesterday", "3 days ago", "Mar 5". What is no date stays as it is. */
export function dayAgo(date: string): string {
  const days = daysSince(date);
  if (Number.isNaN(days)) return date;
  if (days === 0) return 'today';
  if (days === 1) return 'yesterday';
  return days < 7 ? `${days} days ago` : shortDay(date);
}

/** Whole days. The backend's clock may be a little ahead: what was just saved is of today. */
export const daysSince = (date: string | Date): number =>
  Math.max(0, Math.floor((Date.now() - new Date(date).getTime()) / millisecondsInDay));

/** "Mar 5" */
export const shortDay = (date: string | Date): string =>
  dateText(date, { month: 'short', day: 'numeric' });
