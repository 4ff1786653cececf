import { CronExpressionParser } from 'cron-parser';
import type { Routine, RoutineSchedule } from '../../bridge/routines';
import { clockOf } from '../../bridge/schedule';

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
  const options = { currentDate: now, tz: timeZone() };
  return CronExpressionParser.parse(scheduleToCronExpr(schedule), options).next().toDate();
}

/** Whether the routine should have run earlier today, and did not. */
export function wasMissedToday(routine: Routine, now = new Date()): boolean {
  const { enabled, schedule, lastRun, createdAt } = routine;
  const clock = clockOf(schedule);
  if (!enabled || !clock || schedule.type === 'interval') return false;
  if (schedule.type === 'weekly' && schedule.dayOfWeek !== now.getDay()) return false;
  const due = new Date(now);
  due.setHours(clock.hour, clock.minute, 0, 0);
  const midnight = new Date(now);
  midnight.setHours(0, 0, 0, 0);
  return due < now && createdAt < due && (!lastRun || lastRun < midnight);
}
