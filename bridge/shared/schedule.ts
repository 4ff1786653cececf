import type { RoutineSchedule } from '../routines';

const DAYS = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday'];

/** The schedule's hour and minute; nothing when it names no time that can be read. */
export function clockOf({ time }: RoutineSchedule): { hour: number; minute: number } | undefined {
  if (!time) return undefined;
  const [hour, minute] = time.split(':').map(Number);
  return Number.isInteger(hour) && Number.isInteger(minute)
    ? { hour: hour as number, minute: minute as number }
    : undefined;
}

/** Tells in words when a routine runs: "every Friday at 5:45pm". */
export function describeSchedule(schedule: RoutineSchedule): string {
  const { type, time, dayOfWeek, intervalMinutes } = schedule;
  if (type === 'interval' && intervalMinutes) {
    const hours = Math.floor(intervalMinutes / 60);
    if (hours === 0) return `every ${intervalMinutes} minutes`;
    return `every ${hours} hour${hours > 1 ? 's' : ''}`;
  }
  const day = type === 'daily' ? 'day' : type === 'weekly' && DAYS[dayOfWeek ?? -1];
  if (!day || !time) return 'on schedule';
  const clock = clockOf(schedule);
  return clock ? `every ${day} at ${clockText(clock)}` : 'on a regular schedule';
}

/** The same in a few words, for lists: "Daily at 9:05 AM". */
export function formatScheduleLabel(schedule: RoutineSchedule): string {
  const { type, dayOfWeek = 0, intervalMinutes } = schedule;
  if (type === 'interval' && intervalMinutes) return `Every ${durationText(intervalMinutes)}`;
  const clock = clockOf(schedule);
  if (type === 'interval' || !clock) return type;
  const time = `${clock.hour % 12 || 12}:${twoDigits(clock.minute)} ${clock.hour < 12 ? 'AM' : 'PM'}`;
  return `${type === 'daily' ? 'Daily' : `${DAYS[dayOfWeek]}s`} at ${time}`;
}

/** Halves of an hour are short enough, other parts are told in minutes. */
function durationText(minutes: number): string {
  if (minutes < 60) return `${minutes}m`;
  return minutes % 30 === 0 ? `${minutes / 60}h` : `${Math.floor(minutes / 60)}h ${minutes % 60}m`;
}

const twoDigits = (number: number) => String(number).padStart(2, '0');

function clockText({ hour, minute }: { hour: number; minute: number }): string {
  const minutes = minute === 0 ? '' : `:${twoDigits(minute)}`;
  return `${hour % 12 || 12}${minutes}${hour < 12 ? 'am' : 'pm'}`;
}
