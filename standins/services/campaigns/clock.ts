import type { Progress, Schedule } from './records';

export const DAYS = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun'];

export const DEFAULT_SCHEDULE: Schedule = {
  send_window_start: '09:00',
  send_window_end: '17:00',
  daily_limit: 15,
  timezone: 'America/New_York',
  send_days: DAYS.slice(0, 5),
};

const MINUTE_MS = 60_000;
const DAY_MINUTES = 24 * 60;

/**
 * When the schedule has the next message leave: within its hours and days, spread over them, and never
 * more in a day than its limit.
 */
export function nextSlot(schedule: Schedule, { planned, day, count }: Progress, now: number) {
  const [start, end] = [schedule.send_window_start, schedule.send_window_end].map(minutesOf);
  const gap = ((end! - start!) * MINUTE_MS) / schedule.daily_limit;
  let at = nextOpening(schedule, Math.max(now, planned + gap));
  if (dayOf(schedule, at) === day && count >= schedule.daily_limit) {
    at = nextOpening(schedule, nextMidnight(schedule, at));
  }
  const newDay = dayOf(schedule, at);
  return { planned: at, day: newDay, count: newDay === day ? count + 1 : 1 };
}

/** The first moment from `time` on at which the schedule lets messages out. */
export function nextOpening(schedule: Schedule, time: number): number {
  const [start, end] = [schedule.send_window_start, schedule.send_window_end].map(minutesOf);
  let at = time;
  // Two steps a day at most; the night on which clocks change may need one more.
  for (let step = 0; step < 20; step++) {
    const { weekday, minutes } = localTime(schedule, at);
    if (!schedule.send_days.includes(weekday) || minutes >= end!) at = nextMidnight(schedule, at);
    else if (minutes < start!) at = onTheMinute(at) + (start! - minutes) * MINUTE_MS;
    else return at;
  }
  throw new Error('This schedule never opens');
}

function nextMidnight(schedule: Schedule, at: number): number {
  return onTheMinute(at) + (DAY_MINUTES - localTime(schedule, at).minutes) * MINUTE_MS;
}

const onTheMinute = (time: number) => time - (time % MINUTE_MS);

export function minutesOf(time: string): number {
  const [hours, minutes] = time.split(':').map(Number);
  return hours! * 60 + minutes!;
}

/** The schedule's calendar day. */
function dayOf(schedule: Schedule, time: number): string {
  return localTime(schedule, time).date;
}

function localTime({ timezone }: Schedule, time: number) {
  const parts = Object.fromEntries(
    formatOf(timezone)
      .formatToParts(time)
      .map(({ type, value }) => [type, value]),
  );
  return {
    weekday: parts.weekday!,
    date: `${parts.year}-${parts.month}-${parts.day}`,
    minutes: Number(parts.hour) * 60 + Number(parts.minute),
  };
}

const formats = new Map<string, Intl.DateTimeFormat>();

/** Fails for what is no time zone. */
export function formatOf(timeZone: string): Intl.DateTimeFormat {
  const known = formats.get(timeZone);
  if (known) return known;
  const format = new Intl.DateTimeFormat('en-US', {
    timeZone,
    weekday: 'short',
    year: 'numeric',
    month: '2-digit',
    day: '2-digit',
    hour: '2-digit',
    minute: '2-digit',
    hourCycle: 'h23',
  });
  formats.set(timeZone, format);
  return format;
}
