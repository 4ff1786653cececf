import type { RoutineSchedule } from './routines';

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

function clockText({ hour, minute }: { hour: number; minute: number }): string {
  const minutes = minute === 0 ? '' : `:${String(minute).padStart(2, '0')}`;
  return `${hour % 12 || 12}${minutes}${hour < 12 ? 'am' : 'pm'}`;
}
