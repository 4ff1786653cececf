const DAY_MS = 86_400_000;

/** How many days ago: "Today", "Yesterday", "3d ago", "2w ago", then the day itself. */
export function formatRelativeDate(date: string): string {
  // The backend's clock may be a little ahead: what was just saved is of today.
  const days = Math.max(0, Math.floor((Date.now() - Date.parse(date)) / DAY_MS));
  if (Number.isNaN(days)) return '';
  if (days === 0) return 'Today';
  if (days === 1) return 'Yesterday';
  if (days < 7) return `${days}d ago`;
  return days < 30 ? `${Math.floor(days / 7)}w ago` : formatShortDate(date);
}

/** "Mar 5, 2025" */
export const formatDate = (date: string): string =>
  format(date, { month: 'short', day: 'numeric', year: 'numeric' });

/** "Mar 5" */
export const formatShortDate = (date: string): string =>
  format(date, { month: 'short', day: 'numeric' });

function format(date: string, options: Intl.DateTimeFormatOptions): string {
  const time = new Date(date);
  return Number.isNaN(time.getTime()) ? '' : time.toLocaleDateString('en-US', options);
}

/** "17:30" as "5:30 PM". */
export function formatTime(hhmm: string): string {
  const [hour = 0, minute = 0] = hhmm.split(':').map(Number);
  return `${hour % 12 || 12}:${String(minute).padStart(2, '0')} ${hour >= 12 ? 'PM' : 'AM'}`;
}

/** "1 recipient", "1,200 recipients" */
export const counted = (count: number, what: string): string =>
  `${count.toLocaleString('en-US')} ${what}${count === 1 ? '' : 's'}`;
