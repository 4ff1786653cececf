/*
 * Serves a user's calendar from demo events, one first call and whatever the user has added. Each
 * handler begins with open, which fetches the stored calendar, picks the connected account and
 * returns the function that reports a change to the store. Reading without an account gives an
 * empty list, while syncing and adding are refused. Whoever edits the calendar must call changed
 * afterwards.
 */
import { randomUUID } from 'node:crypto';
import { inDays } from '../days';
import { type GoogleAccount, googleAccounts, isUsable } from '../google-accounts';
import { fields, text } from '../http';
import { type CalendarRow, demoEvents, firstCall } from './demo-calendar';
import { type BackendCall, type BackendRoute, Refusal } from './route';

interface Calendar {
  /** What the user has added. */
  added: CalendarRow[];
  /**
   * Set when the document is created and not touched again here, so firstCall gets the same moment
   * on every read.
   */
  first_seen: string;
  last_synced_at: string | null;
}

const MOST_DAYS = 366;

/** The events of a user's connected calendar. Who has connected none has no events. */
export const calendarRoutes: BackendRoute[] = [
  {
    method: 'GET',
    pattern: '/google/calendar/events',
    handler: (call) => {
      const { calendar, account } = open(call);
      // A missing parameter takes the default, text that isn't a number becomes 0, and 1000 is cut
      // to 366.
      const days = (name: string, otherwise: number) =>
        Math.min(Number(call.query.get(name) ?? otherwise) || 0, MOST_DAYS);
      const from = inDays(-days('days_behind', 0));
      const to = inDays(days('days_ahead', 7));
      const events = account
        ? [...demoEvents(from, to), firstCall(calendar.first_seen), ...calendar.added]
        : [];
      // An event counts when it overlaps the range, so one that began before it and is still going
      // on is kept. Sorting comes before the limit, so the earliest events survive the cut; a
      // missing or zero limit means 500.
      return {
        events: events
          .filter((row) => timeOf(row.end_time) > from && timeOf(row.start_time) < to)
          .sort((a, b) => +timeOf(a.start_time) - +timeOf(b.start_time))
          .slice(0, Number(call.query.get('limit')) || 500)
          .map((row) => ({ ...row, account_email: account?.email })),
        last_synced_at: calendar.last_synced_at,
      };
    },
  },
  {
    method: 'POST',
    pattern: '/google/calendar/sync',
    handler: (call) => {
      const { calendar, account, changed } = open(call);
      if (!account) throw new Refusal(400, 'No calendar is connected');
      // A sync fetches nothing here: it only notes the time, which the list of events then
      // reports.
      calendar.last_synced_at = new Date().toISOString();
      changed();
      return { last_synced_at: calendar.last_synced_at };
    },
  },
  {
    method: 'POST',
    pattern: '/google/calendar/events',
    handler: (call) => {
      const { calendar, account, changed } = open(call);
      if (!account) throw new Refusal(400, 'No calendar is connected');
      if (!account.can_write) {
        throw new Refusal(403, 'This calendar was connected without write access');
      }
      const event = added(fields(call.body));
      calendar.added.push(event);
      changed();
      return event;
    },
  },
];

function open({ store, userId }: BackendCall) {
  const name = `calendar-${userId}`;
  const calendar = store.document<Calendar>(name, () => ({
    added: [],
    first_seen: new Date().toISOString(),
    last_synced_at: null,
  }));
  const usable = googleAccounts(store, userId, 'calendar').filter(isUsable);
  // The primary account wins only if it is usable; otherwise the first usable one is taken, or
  // none.
  const account: GoogleAccount | undefined = usable.find((one) => one.is_primary) ?? usable[0];
  return { calendar, account, changed: () => store.changed(name) };
}

function added({ title, start, end, description }: Record<string, unknown>): CalendarRow {
  const [from, to] = [new Date(text(start)), new Date(text(end))];
  // Comparing with an invalid date gives false, so the negated test also catches a missing or
  // unreadable start or end. Without it toISOString below would throw a RangeError.
  if (!text(title) || !(from < to))
    throw new Refusal(422, 'An event needs a title, a start and an end');
  const id = randomUUID();
  return {
    id,
    google_event_id: `google_${id}`,
    title: text(title),
    ...(text(description) && { description: text(description) }),
    start_time: from.toISOString(),
    end_time: to.toISOString(),
    all_day: false,
    attendees: [],
    status: 'confirmed',
    response_status: 'accepted',
  };
}

/** A date without a time begins with the local day. */
const timeOf = (time: string) => new Date(time.length === 10 ? `${time}T00:00` : time);
