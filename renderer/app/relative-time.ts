import { millisecondsInDay, millisecondsInHour, millisecondsInMinute } from 'date-fns/constants';
import { dateText } from './words';
/** How long ago something happened: "5m ago", and after a month the day, "Mar 5". */
export function timeAgo(date: string | null | undefined): string {
  return ago(date, 30, shortDay);
}

/** The same where a week is long: after that it is the whole date. */
export function relativeTime(date: string | null | undefined): string {
  return ago(date, 7, (time) => time.toLocaleDateString());
}

/** The same, with the day in few letters after a week: "Mar 5". */
export function shortTimeAgo(date: string | null | undefined): string {
  return ago(date, 7, shortDay);
}

/** The day alone: "today", "yesterday", "3 days ago", "Mar 5". What is no date stays as it is. */
export function formatRelativeDate(date: string): string {
  const time = new Date(date);
  if (Number.isNaN(time.getTime())) return date;
  const days = Math.floor((Date.now() - time.getTime()) / millisecondsInDay);
  if (days <= 0) return 'today';
  if (days === 1) return 'yesterday';
  return days < 7 ? `${days} days ago` : shortDay(time);
}

function ago(date: string | null | undefined, days: number, later: (time: Date) => string): string {
  const time = new Date(date || Number.NaN);
  if (Number.isNaN(time.getTime())) return '';
  const age = Date.now() - time.getTime();
  if (age < millisecondsInMinute) return 'just now';
  if (age < millisecondsInHour) return `${Math.floor(age / millisecondsInMinute)}m ago`;
  if (age < millisecondsInDay) return `${Math.floor(age / millisecondsInHour)}h ago`;
  return age < days * millisecondsInDay
    ? `${Math.floor(age / millisecondsInDay)}d ago`
    : later(time);
}

/** "Mar 5" */
export const shortDay = (date: string | Date): string =>
  dateText(date, { month: 'short', day: 'numeric' });
