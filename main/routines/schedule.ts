import type { Routine, RoutineSchedule } from '../../bridge/routines';
import { clockOf } from '../../bridge/shared/schedule';

/** What the gateway is told, in the time zone of this computer. */
export function scheduleToCronExpr(schedule: RoutineSchedule): string {
  const { type, dayOfWeek, intervalMinutes } = schedule;
  if (type === 'interval' && intervalMinutes) {
    const isWholeHours = intervalMinutes % 60 === 0;
    return isWholeHours ? `0 */${intervalMinutes / 60} * * *` : `*/${intervalMinutes} * * * *`;
  }
  const { hour, minute } = clockOf(schedule) ?? { hour: 8, minute: 0 };
  const day = type === 'weekly' ? (dayOfWeek ?? '*') : '*';
  return `${minute} ${hour} * * ${day}`;
}

export const timeZone = (): string => Intl.DateTimeFormat().resolvedOptions().timeZone;

/** The next time after `now` that the gateway will run the routine. */
export function calculateNextRun(schedule: RoutineSchedule, now = new Date()): Date {
  const { type, dayOfWeek, intervalMinutes } = schedule;
  const next = new Date(now);
  if (type === 'interval' && intervalMinutes) {
    const hours = intervalMinutes % 60 === 0 ? intervalMinutes / 60 : 1;
    const minutes = intervalMinutes % 60 === 0 ? 60 : intervalMinutes;
    // Intervals begin anew with every hour, those of hours with every day.
    do next.setMinutes(next.getMinutes() + 1, 0, 0);
    while (next.getMinutes() % minutes !== 0 || next.getHours() % hours !== 0);
    return next;
  }
  const { hour, minute } = clockOf(schedule) ?? { hour: 8, minute: 0 };
  const isDay = () => type !== 'weekly' || (dayOfWeek ?? next.getDay()) === next.getDay();
  next.setHours(hour, minute, 0, 0);
  while (next <= now || !isDay()) {
    next.setDate(next.getDate() + 1);
    next.setHours(hour, minute);
  }
  return next;
}

/** Whether the routine should have run earlier today, and did not. */
export function wasMissedToday(routine: Routine, now = new Date()): boolean {
  const { enabled, schedule, lastRun, createdAt, dueSince = createdAt } = routine;
  const clock = clockOf(schedule);
  if (!enabled || !clock || schedule.type === 'interval') return false;
  if (schedule.type === 'weekly' && schedule.dayOfWeek !== now.getDay()) return false;
  const due = new Date(now);
  due.setHours(clock.hour, clock.minute, 0, 0);
  const midnight = new Date(now);
  midnight.setHours(0, 0, 0, 0);
  return due < now && dueSince < due && (!lastRun || lastRun < midnight);
}
