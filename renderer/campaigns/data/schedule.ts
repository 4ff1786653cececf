import type { Campaign } from './records';
import { getTimezoneLabel } from './vocabulary';
import { formatTime } from './words';

export const DAYS = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun'];
const MAX_DAILY_LIMIT = 500;
/** Browsers still call it by its old name. */
const RENAMED_ZONES = new Map([['Asia/Calcutta', 'Asia/Kolkata']]);

/** When a campaign sends, and how much. */
export interface CampaignSchedule {
  /** Hours and minutes on the 24-hour clock. */
  send_window_start: string;
  send_window_end: string;
  daily_limit: number;
  timezone: string;
  send_days: string[];
}

/** A campaign's schedule; what it lacks is as the backend would have it. */
export function scheduleOf(campaign: Campaign): CampaignSchedule {
  const { send_window_start, send_window_end, daily_limit, timezone, send_days } = campaign;
  return {
    send_window_start: send_window_start.slice(0, 5) || '09:00',
    send_window_end: send_window_end.slice(0, 5) || '17:00',
    daily_limit: daily_limit || 15,
    timezone: RENAMED_ZONES.get(timezone) ?? (timezone || 'America/New_York'),
    send_days: send_days.length > 0 ? send_days : DAYS.slice(0, 5),
  };
}

/** "Mon · Tue · 9:00 AM–5:00 PM · 15/day · Eastern" */
export function describeSchedule(schedule: CampaignSchedule): string {
  const { send_window_start, send_window_end, daily_limit, timezone, send_days } = schedule;
  const hours = `${formatTime(send_window_start)}–${formatTime(send_window_end)}`;
  return [...send_days, hours, `${daily_limit}/day`, getTimezoneLabel(timezone)].join(' · ');
}

/** A schedule while it is edited: the limit may be any text. */
export interface ScheduleDraft extends Omit<CampaignSchedule, 'daily_limit'> {
  daily_limit: string;
}

/** The schedule that a draft describes, or what is wrong with it. */
export function readDraft(
  draft: ScheduleDraft,
  before: CampaignSchedule,
): { schedule: CampaignSchedule } | { problem: string } {
  const { send_window_start: start, send_window_end: end, send_days } = draft;
  const limit = Number(draft.daily_limit);
  // A higher limit that was set elsewhere may stay.
  const isLimitFine =
    limit === before.daily_limit ||
    (Number.isInteger(limit) && limit >= 1 && limit <= MAX_DAILY_LIMIT);
  if (send_days.length === 0) return { problem: 'Choose at least one day.' };
  if (!start || !end) return { problem: 'Choose when sending starts and when it ends.' };
  if (start >= end) return { problem: 'The window has to end after it starts.' };
  if (!isLimitFine) {
    return { problem: `The daily limit has to be a whole number from 1 to ${MAX_DAILY_LIMIT}.` };
  }
  return { schedule: { ...draft, daily_limit: limit } };
}
