import { parseISO } from 'date-fns';
import { z } from 'zod';
import { flag, list, optionalList, reader, text } from '../../app/tolerant';
import { capitalizeFirst } from '../../app/words';

/** A date, or the midnight that stands for one. */
const WHOLE_DAY = /^(\d{4}-\d{2}-\d{2})(T00:00(:00(\.0+)?)?(Z|[+-]00:?00)?)?$/;

const event = z
  .object({
    id: z.coerce.string(),
    google_event_id: text,
    title: text,
    /** May hold HTML. */
    description: text,
    location: text,
    start_time: text,
    end_time: text,
    all_day: flag,
    attendees: optionalList(z.object({ email: text, name: text })),
    meet_link: text,
    /** The connected Google account that it comes from. */
    account_email: text,
    status: text,
    response_status: text,
  })
  .transform((row) => ({
    ...row,
    start_time: moment(row.start_time, row.all_day),
    end_time: moment(row.end_time || row.start_time, row.all_day),
  }))
  .refine((row) => row.start_time && row.end_time);

/**
 * An event of the user's calendar. Its times are moments, also those of whole days: these last from one
 * local midnight to another.
 */
export type CalendarEvent = z.output<typeof event>;

/** A date alone would be read as midnight in London, which is the day before in New York. */
function moment(time: string, isWholeDay: boolean): string {
  const date = parseISO((isWholeDay && WHOLE_DAY.exec(time)?.[1]) || time);
  return Number.isNaN(date.getTime()) ? '' : date.toISOString();
}

/** Who is invited, by name; the address tells it where the calendar doesn't. */
export const attendeeName = ({ name, email }: CalendarEvent['attendees'][number]): string =>
  name || email.split('@')[0]!.split(/[._]+/).map(capitalizeFirst).join(' ');

/** The events of an answer; those that were cancelled are none. */
export const readEvents = reader(
  z
    .object({ events: list(event) })
    .transform(({ events }) => events.filter(({ status }) => status !== 'cancelled')),
);

/** How many events an answer holds, whatever they are. */
export const countEvents = reader(
  z.object({ events: z.array(z.unknown()) }).transform(({ events }) => events.length),
);

/** Whether any of the user's calendars is connected. */
export const readIsConnected = reader(
  z
    .object({ connections: optionalList(z.object({ is_connected: flag })) })
    .transform(({ connections }) => connections.some(({ is_connected }) => is_connected)),
);
