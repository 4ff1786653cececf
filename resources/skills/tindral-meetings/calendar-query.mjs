/*
 * Reads the user's calendar for a span of days and adds events to it. `events` turns the wanted
 * days into distances from today, fetches through eventsAround, and cuts the answer down to the
 * span itself before brief shapes each event. Days and times are reckoned in the machine's local
 * time zone throughout; `add` converts to UTC when it sends.
 */
import { backend, main, query, required, wholeNumber } from '../_shared/cli.mjs';

/** How many days before and after today the calendar is known. */
const REACH = 30;
const MOST_EVENTS = 500;
const DAY_MS = 24 * 60 * 60 * 1000;

await main({
  events: {
    takes: ['date', 'days'],
    async run(options) {
      const first = options.date
        ? localTime(`${options.date}T00:00`, '--date')
        : midnight(new Date());
      const days = wholeNumber(options, 'days', 1, REACH);
      // The end is exclusive: the midnight after the last wanted day. The constructor carries over
      // months (30 January plus 3 gives 2 February) and stays at midnight when the clocks change,
      // which adding milliseconds would not.
      const last = new Date(first.getFullYear(), first.getMonth(), first.getDate() + days);
      const today = midnight(new Date());
      // Rounding absorbs days of 23 or 25 hours. The added day takes in the first day itself:
      // today gives 1, three days ago gives 4, tomorrow gives 0.
      const days_behind = Math.max(0, Math.round((today - first) / DAY_MS) + 1);
      const days_ahead = Math.max(0, Math.round((last - today) / DAY_MS));
      // The extra day allows for the counting above: a first day 30 days ago gives 31 and passes,
      // 31 days ago gives 32 and is refused.
      if (days_behind > REACH + 1 || days_ahead > REACH + 1)
        throw new Error(
          `Only the ${REACH} days before and after today are known, so it can't be told what is on then.`,
        );
      const events = await eventsAround(days_behind, days_ahead);
      if (events.length === 0) await checkConnection();
      // Keeps what overlaps the span, including events that began before it. The second half of
      // the test, start >= first, lets in an event without length at the very first midnight,
      // whose end is not after it.
      const shown = events
        .filter(({ status }) => status !== 'cancelled')
        .map((event) => ({ event, ...spanOf(event) }))
        .filter(({ start, end }) => start < last && (end > first || start >= first))
        .sort((a, b) => a.start - b.start)
        .map(brief);
      const now = new Date();
      return {
        result: {
          now: `${dateOf(now)} ${timeOf(now)}`,
          from: dateOf(first),
          days,
          events: shown,
        },
      };
    },
  },

  add: {
    takes: ['title', 'start', 'minutes', 'description'],
    async run(options) {
      const title = required(options, 'title');
      const start = localTime(required(options, 'start'), '--start');
      const end = new Date(start.getTime() + wholeNumber(options, 'minutes', 30, 1440) * 60_000);
      await backend('POST', '/google/calendar/events', {
        title,
        start: start.toISOString(),
        end: end.toISOString(),
        ...(options.description && { description: options.description }),
      });
      return { result: { added: true, title, date: dateOf(start), time: timesOf(start, end) } };
    },
  },
});

/**
 * Also what began long before, which may still go on. What is behind and what is ahead are asked for
 * apart: a busy month behind leaves room for all that is ahead.
 */
async function eventsAround(days_behind, days_ahead) {
  // Reaches back at least REACH days even when the span starts today, so that a long event still
  // running is found.
  const halves = [
    { days_behind: Math.max(REACH, days_behind), days_ahead: 0 },
    { days_behind: 0, days_ahead },
  ].map((range) =>
    backend('GET', `/google/calendar/events${query({ ...range, limit: MOST_EVENTS })}`),
  );
  // An event may come in both halves; the Map keeps one for each id.
  const events = (await Promise.all(halves)).flatMap((half) => half.events);
  return [...new Map(events.map((event) => [event.id, event])).values()];
}

/** Without a calendar there are no events either, but the day may be full. */
async function checkConnection() {
  const { is_connected } = await backend('GET', '/google/calendar/connection-status');
  if (!is_connected)
    throw new Error(
      "No calendar is connected, so it isn't known what is on. The user can connect one under Settings → Connections.",
    );
}

function brief({ event, start, end }) {
  const { title, all_day, attendees, location, meet_link, response_status } = event;
  // One millisecond is taken off because the end is exclusive: 22:00 to 00:00 stays on one day,
  // and an all-day event ending on 8 March lasts until the 7th. Math.max keeps an event without
  // length from slipping to the day before.
  const lastDay = dateOf(new Date(Math.max(start, end - 1)));
  const goesOn = lastDay !== dateOf(start);
  return {
    date: dateOf(start),
    time: all_day ? 'all day' : timesOf(start, goesOn ? start : end),
    ...(goesOn && { until: all_day ? lastDay : `${dateOf(end)} ${timeOf(end)}` }),
    title: title || 'Untitled',
    ...(attendees?.length > 0 && { people: attendees.map(({ name, email }) => name || email) }),
    ...(location && { location }),
    ...(meet_link && { online: true }),
    ...(response_status === 'declined' && { declined: true }),
  };
}

/** A whole day begins at the user's midnight, not at London's; its end is the day after the last. */
function spanOf({ all_day, start_time, end_time }) {
  // A bare date would be parsed as UTC midnight; with a time and no zone it is read as local.
  const read = (time) => new Date(all_day ? `${time.slice(0, 10)}T00:00` : time);
  return { start: read(start_time), end: read(end_time || start_time) };
}

function localTime(text, option) {
  const time = new Date(text);
  // The pattern fixes the form, and the NaN test catches what fits it but is no date, such as
  // month 13.
  if (/^\d{4}-\d\d-\d\dT\d\d:\d\d$/.test(text) && !Number.isNaN(time.getTime())) return time;
  const example = option === '--date' ? '2025-03-05' : '2025-03-05T15:00';
  throw new Error(`${option} must look like ${example}.`);
}

function midnight(date) {
  return new Date(date.getFullYear(), date.getMonth(), date.getDate());
}

function dateOf(date) {
  return `${date.getFullYear()}-${two(date.getMonth() + 1)}-${two(date.getDate())}`;
}

function timeOf(date) {
  return `${two(date.getHours())}:${two(date.getMinutes())}`;
}

function timesOf(start, end) {
  // The plus signs compare the times as numbers, since two Date objects are never === to each
  // other.
  return +start === +end ? timeOf(start) : `${timeOf(start)}–${timeOf(end)}`;
}

function two(value) {
  return String(value).padStart(2, '0');
}
