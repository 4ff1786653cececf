/*
 * Fetches the signed-in user's calendar from the backend and turns its loose rows into events that
 * the detectors can use. A fetch goes through the user's cache, then the connection check, then
 * the request for events, whose rows are checked and filtered one by one. The search for the
 * current event builds on the same fetch and so shares its cache.
 */
import { z } from 'zod';
import type { ProxyResult } from '../../../bridge/backend';
import type { DetectedEvent } from '../../../bridge/meetings';
import type { Clock } from '../../../bridge/shared/clock';
import { messageOf } from '../../../bridge/shared/message-of';
import { OfUser } from './of-user';

const CONNECTION_CACHE_MS = 60_000;
const EVENTS_CACHE_MS = 60_000;

/**
 * A wrong type becomes null instead of failing the row, so a title of 42 costs the title and not
 * the event. The start and end times have no such fallback: a row without them is dropped.
 */
const optionalText = z.string().nullish().catch(null);
const backendEvent = z.object({
  id: z.coerce.string(),
  google_event_id: optionalText,
  title: optionalText,
  start_time: z.string(),
  end_time: z.string(),
  attendees: z
    .array(z.object({ name: optionalText, email: optionalText }))
    .nullish()
    .catch(null),
  meet_link: optionalText,
  status: optionalText,
  response_status: optionalText,
  all_day: z.boolean().nullish().catch(null),
});

/**
 * Filled in place as answers arrive; each part carries the time from which its own age counts.
 */
interface Known {
  connection?: { isConnected: boolean; at: number };
  events?: { list: DetectedEvent[]; at: number };
}

interface Deps {
  clock: Clock;
  userId: () => string | null;
  request: (method: string, path: string) => Promise<ProxyResult>;
}

/** The user's calendar, as far as it tells which meetings go on or come next. */
export class CalendarSource {
  private readonly known: OfUser<Known>;

  constructor(private readonly deps: Deps) {
    this.known = new OfUser(deps.userId, () => ({}));
  }

  /** The meetings of this day that the user means to attend; none on any failure. */
  async fetchCalendarEvents(): Promise<DetectedEvent[]> {
    const { clock, request } = this.deps;
    const known = this.known.get();
    // Taken before the requests, so a slow answer counts as older: one that took 5 seconds serves
    // for 55 more.
    const at = clock.now();
    if (known.events && at - known.events.at < EVENTS_CACHE_MS) return known.events.list;
    if (!(await this.isGoogleConnected(known))) return [];
    try {
      const reply = await request('GET', '/google/calendar/events?days_ahead=1');
      // A failure isn't stored, so the next call asks again instead of serving an empty day for a
      // minute.
      if (!reply.success || !reply.data) return [];
      known.events = { list: readEvents(reply.data), at };
      return known.events.list;
    } catch (error) {
      console.error('[Calendar] Failed to fetch events:', messageOf(error));
      return [];
    }
  }

  /** The event that goes on now: sooner one that is held online than one that has company. */
  async findCurrentCalendarEvent(): Promise<DetectedEvent | null> {
    const events = await this.fetchCalendarEvents();
    const now = this.deps.clock.now();
    const current = events.filter(({ start, end }) => {
      const [from, to] = [Date.parse(start), Date.parse(end)];
      // Events without length never count as current. An unreadable date gives NaN, which fails
      // the comparisons and drops the event as well.
      return from !== to && from <= now && now <= to;
    });
    return (
      current.find(({ meetLink }) => meetLink) ??
      current.find(({ attendees }) => attendees.length >= 2) ??
      null
    );
  }

  private async isGoogleConnected(known: Known): Promise<boolean> {
    const { clock, request } = this.deps;
    const { connection } = known;
    if (connection && clock.now() - connection.at < CONNECTION_CACHE_MS) {
      return connection.isConnected;
    }
    const { data } = await request('GET', '/google/calendar/connection-status');
    // Only the shape of the answer counts here. When it doesn't fit, the old entry keeps its old
    // time, so the next call after its expiry asks again.
    const reply = z.object({ is_connected: z.boolean() }).safeParse(data);
    // Without an answer it is as it last was.
    if (!reply.success) return connection?.isConnected ?? false;
    known.connection = { isConnected: reply.data.is_connected, at: clock.now() };
    return reply.data.is_connected;
  }
}

/**
 * Throws when the reply as a whole has the wrong shape, which the caller catches; a single bad row
 * is merely left out. A status or response of null doesn't exclude a row.
 */
function readEvents(data: unknown): DetectedEvent[] {
  const { events } = z.object({ events: z.array(z.unknown()).nullish() }).parse(data);
  return (events ?? []).flatMap((given) => {
    const { data: row } = backendEvent.safeParse(given);
    const isMeant =
      row && row.status !== 'cancelled' && row.response_status !== 'declined' && !row.all_day;
    return isMeant ? [mapBackendEvent(row)] : [];
  });
}

/**
 * Empty texts fall back like missing ones. The id chosen here is the key by which CalendarDetector
 * remembers what it told of, so it has to stay the same from fetch to fetch.
 */
function mapBackendEvent(row: z.infer<typeof backendEvent>): DetectedEvent {
  return {
    id: row.google_event_id || row.id,
    title: row.title || 'Untitled Event',
    start: row.start_time,
    end: row.end_time,
    attendees: (row.attendees ?? []).map(({ name, email }) => ({
      name: name || email?.split('@', 1)[0] || '',
      email: email ?? '',
    })),
    ...(row.meet_link && { meetLink: row.meet_link }),
  };
}

/** When an event is, such as "9:05 AM – 9:35 AM". */
export const timeRangeOf = ({ start, end }: DetectedEvent) =>
  `${formatTime(start)} – ${formatTime(end)}`;

const CLOCK_TIME = { hour: 'numeric', minute: '2-digit' } as const;

/**
 * Gives the time in the computer's own time zone, and "" for a date that can't be read.
 */
function formatTime(iso: string): string {
  const time = new Date(iso);
  return Number.isNaN(time.getTime()) ? '' : time.toLocaleTimeString('en-US', CLOCK_TIME);
}
