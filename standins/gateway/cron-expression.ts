/** One field of a cron expression: the values it allows, and whether it allows all of them. */
interface Field {
  values: Set<number>;
  any: boolean;
}

interface CronExpression {
  minute: Field;
  hour: Field;
  dayOfMonth: Field;
  month: Field;
  dayOfWeek: Field;
}

const MONTHS = 'jan feb mar apr may jun jul aug sep oct nov dec'.split(' ');
const DAYS = 'sun mon tue wed thu fri sat'.split(' ');

/** Reads the usual five fields: numbers, names, lists, ranges and steps. Throws on anything else. */
export function parseCron(text: string): CronExpression {
  const parts = text.trim().split(/\s+/);
  if (parts.length !== 5) throw new Error(`"${text}" is not a cron expression of five fields.`);
  const [minute, hour, dayOfMonth, month, dayOfWeek] = parts as [
    string,
    string,
    string,
    string,
    string,
  ];
  const days = parseField(dayOfWeek, 0, 7, DAYS, 0);
  if (days.values.has(7)) days.values.add(0); // Sunday has two numbers
  return {
    minute: parseField(minute, 0, 59),
    hour: parseField(hour, 0, 23),
    dayOfMonth: parseField(dayOfMonth, 1, 31),
    month: parseField(month, 1, 12, MONTHS, 1),
    dayOfWeek: days,
  };
}

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;

/**
 * Whether the expression falls on the minute that `time` shows on a clock in the time zone. What is
 * set for an hour of the day comes once a day, also when the clock is put forward past it or back.
 */
export function isDue(cron: CronExpression, time: Date, timeZone?: string): boolean {
  const clock = clockIn(timeZone);
  const now = clock(time.getTime());
  if (cron.hour.any) return fallsOn(cron, now);
  if (clock(time.getTime() - HOUR) === now) return false;
  const before = clock(time.getTime() - MINUTE);
  for (let minute = Math.min(before + MINUTE, now); minute <= now; minute += MINUTE)
    if (fallsOn(cron, minute)) return true;
  return false;
}

/** Tells what a clock shows, as the time at which one in UTC shows the same. */
function clockIn(timeZone?: string): (time: number) => number {
  const format = new Intl.DateTimeFormat('en-US', {
    timeZone,
    hourCycle: 'h23',
    year: 'numeric',
    month: 'numeric',
    day: 'numeric',
    hour: 'numeric',
    minute: 'numeric',
  });
  return (time) => {
    const parts = format.formatToParts(time).map(({ type, value }) => [type, Number(value)]);
    const { year, month, day, hour, minute } = Object.fromEntries(parts);
    return Date.UTC(year, month - 1, day, hour, minute);
  };
}

function fallsOn(cron: CronExpression, shown: number): boolean {
  const now = new Date(shown);
  const onDate = cron.dayOfMonth.values.has(now.getUTCDate());
  const onWeekday = cron.dayOfWeek.values.has(now.getUTCDay());
  // When both kinds of day are restricted, either will do.
  const either = !cron.dayOfMonth.any && !cron.dayOfWeek.any;
  return (
    cron.minute.values.has(now.getUTCMinutes()) &&
    cron.hour.values.has(now.getUTCHours()) &&
    cron.month.values.has(now.getUTCMonth() + 1) &&
    (either ? onDate || onWeekday : onDate && onWeekday)
  );
}

function parseField(text: string, min: number, max: number, names?: string[], base = 0): Field {
  const number = (word: string) => {
    const named = names?.indexOf(word.toLowerCase()) ?? -1;
    const value = named >= 0 ? named + base : /^\d+$/.test(word) ? Number(word) : Number.NaN;
    if (!(value >= min && value <= max)) throw new Error(`"${text}" is no cron field.`);
    return value;
  };
  const values = new Set<number>();
  for (const item of text.split(',')) {
    const [range = '', stepText] = item.split('/');
    const step = stepText === undefined ? 1 : Number(stepText);
    if (!Number.isInteger(step) || step < 1) throw new Error(`"${text}" is no cron field.`);
    const [from, to] = range === '*' ? [String(min), String(max)] : range.split('-');
    const first = number(from!);
    const last = to !== undefined ? number(to) : stepText === undefined ? first : max;
    if (last < first) throw new Error(`"${text}" is no cron field.`);
    for (let value = first; value <= last; value += step) values.add(value);
  }
  return { values, any: text.startsWith('*') };
}
