/*
 * Turns a typed sentence into a new routine. The first pattern that matches supplies named groups,
 * from which the schedule is built; the matched words are then cut out, and the rest becomes the
 * prompt, the description and the name.
 */
import type { NewRoutine, RoutineSchedule } from '../../bridge/routines';

const TIME = String.raw`\s*(?:at\s*)?(?<hour>\d{1,2})(?::(?<minute>\d{2}))?(?:\s*(?<half>am|pm)\b)?`;
const DAY = '(?<day>sunday|monday|tuesday|wednesday|thursday|friday|saturday)';
/**
 * Tried in this order, whatever their place in the sentence. The hour is required in the first
 * two, so "every monday" alone matches nothing.
 */
const NL_PATTERNS = [
  new RegExp(String.raw`every\s*day${TIME}`, 'i'),
  new RegExp(String.raw`every\s*${DAY}${TIME}`, 'i'),
  /every\s*(?<count>\d+)\s*(?<unit>minute|hour)s?/i,
];
const DAY_MAP = ['sunday', 'monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday'];

/**
 * The word boundary keeps "do" from biting into "download".
 */
const COMMAND_RE = /^(?:check|remind|do|run|execute)\b\s*(?:(?:if|for|me|to)\b\s*)?/i;
const ANYTHING = 'Check for anything that needs my attention.';

/** Reads "Every Friday at 5pm, send the weekly summary"; nothing without a schedule in it. */
export function readSentence(input: string): NewRoutine | undefined {
  const match = NL_PATTERNS.map((pattern) => pattern.exec(input)).find(Boolean);
  const schedule = match?.groups && readSchedule(match.groups);
  if (!schedule) return undefined;
  // The command goes before the comma does, so after "at 5pm," the task keeps its first word.
  const task = input.replace(match[0], '').trim().replace(COMMAND_RE, '').replace(/^,\s*/, '');
  const prompt = task.trim() || ANYTHING;
  const brief = prompt.length > 50 ? `${prompt.slice(0, 50)}...` : prompt;
  return {
    name: generateName(prompt),
    description: `Custom routine: ${brief}`,
    prompt,
    schedule,
  };
}

function readSchedule(found: Record<string, string | undefined>): RoutineSchedule | undefined {
  const { hour, minute = '00', half, day, count, unit } = found;
  // "0" is a truthy string and gets in here; the check for more than zero then rejects it.
  if (count) {
    const intervalMinutes = Number(count) * (unit?.toLowerCase() === 'hour' ? 60 : 1);
    return intervalMinutes > 0 ? { type: 'interval', intervalMinutes } : undefined;
  }
  const time = `${String(to24Hours(Number(hour), half)).padStart(2, '0')}:${minute}`;
  return day
    ? { type: 'weekly', time, dayOfWeek: DAY_MAP.indexOf(day.toLowerCase()) }
    : { type: 'daily', time };
}

function to24Hours(hour: number, half: string | undefined): number {
  // 12pm stays 12, 5pm becomes 17 and 12am becomes 0. Without a half, the hour is taken as
  // written.
  if (/pm/i.test(half ?? '')) return hour < 12 ? hour + 12 : hour;
  return /am/i.test(half ?? '') && hour === 12 ? 0 : hour;
}

/** The first four words, each with a capital. */
function generateName(prompt: string): string {
  return prompt
    .split(/\s+/)
    .slice(0, 4)
    .map((word) => word.charAt(0).toUpperCase() + word.slice(1).toLowerCase())
    .join(' ');
}
