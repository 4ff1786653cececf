/** A row of the calendar as the backend gives it. */
export interface CalendarRow {
  /**
   * Made from the habit's key and the local start date, so the same event has the same id each
   * time the calendar is read.
   */
  id: string;
  google_event_id: string;
  title: string;
  description?: string;
  location?: string;
  /** ISO 8601; only the date for a whole day, and then `end_time` is the day after its last. */
  start_time: string;
  end_time: string;
  all_day: boolean;
  attendees: { email: string; name: string }[];
  meet_link?: string;
  status: 'confirmed' | 'cancelled';
  response_status: 'accepted' | 'declined';
}

/**
 * One entry of the week, which becomes a row for each matching day. Leaving out minutes is what
 * makes it a whole-day event.
 */
interface Habit extends Partial<Pick<CalendarRow, 'description' | 'location' | 'status'>> {
  /**
   * Must be unique within the week, because the key and the date are all that tells two rows' ids
   * apart.
   */
  key: string;
  title: string;
  /** 1 is Monday. */
  days: number[];
  /** Local time; none for a whole day. */
  from?: string;
  /**
   * Added to the start, so an event may run past midnight: 150 minutes from 22:30 end at 01:00.
   */
  minutes?: number;
  with?: string[];
  link?: string;
  declined?: boolean;
}

/**
 * Names for the attendees' addresses. An address that is missing here gets an empty name, just
 * like the one that is listed without a name.
 */
const PEOPLE: Record<string, string> = {
  'tomas.verhoeven@northfold.example': 'Tomas Verhoeven',
  'ines.calder@oakline.example': 'Ines Calder',
  'priya.raman@lumenade.example': 'Priya Raman',
  'sofia.brandt@brightwater.example': 'Sofia Brandt',
  'erik@fernhollow.example': 'Erik Sand',
  'lena@fernhollow.example': '',
};
/**
 * The demo user isn't among the attendees; these are the colleagues.
 */
const TEAM = ['erik@fernhollow.example', 'lena@fernhollow.example'];
const WORKDAYS = [1, 2, 3, 4, 5];

/** A working week with everything that calendars hold, awkward things included. */
const WEEK: Habit[] = [
  {
    key: 'standup',
    title: 'Stand-up',
    days: WORKDAYS,
    from: '09:15',
    minutes: 15,
    with: TEAM,
    link: 'https://meet.google.com/fer-nhol-low',
  },
  {
    key: 'pipeline',
    title: 'Pipeline review',
    days: [1],
    from: '10:00',
    minutes: 60,
    with: TEAM,
    location: 'Room Birch',
    description:
      '<p>Bring your <b>three largest deals</b>.</p><ul><li>What moved?</li><li>What is stuck?</li></ul>',
  },
  {
    key: 'northfold',
    title: 'Northfold: territory plan',
    days: [2],
    from: '10:30',
    minutes: 45,
    with: ['tomas.verhoeven@northfold.example', 'erik@fernhollow.example'],
    link: 'https://us02web.zoom.us/j/81234567890',
  },
  {
    key: 'candidate',
    title: 'Interview: sales lead',
    days: [2],
    from: '11:00',
    minutes: 60,
    with: ['lena@fernhollow.example'],
  },
  {
    key: 'oakline',
    title: 'Oakline: offer for thirty people',
    days: [3],
    from: '14:00',
    minutes: 30,
    with: ['ines.calder@oakline.example', 'sofia.brandt@brightwater.example'],
    link: 'https://teams.microsoft.com/l/meetup-join/19',
  },
  {
    key: 'dentist',
    title: 'Dentist',
    days: [3],
    from: '16:30',
    minutes: 40,
    location: 'Storgatan 12',
  },
  { key: 'field-day', title: 'Field day in Rotterdam', days: [4] },
  {
    key: 'lumenade',
    title: 'Lumenade: budget for next year',
    days: [4],
    from: '13:00',
    minutes: 50,
    with: ['priya.raman@lumenade.example'],
    link: 'https://meet.google.com/lum-enad-eee',
  },
  {
    key: 'vendor',
    title: 'Vendor demo',
    days: [4],
    from: '15:00',
    minutes: 30,
    with: TEAM,
    declined: true,
  },
  { key: 'migration', title: 'Data migration', days: [4], from: '22:30', minutes: 150, with: TEAM },
  {
    key: 'coffee',
    title: 'Coffee with Callum',
    days: [5],
    from: '10:00',
    minutes: 30,
    status: 'cancelled',
  },
  {
    key: 'week-end',
    title: 'Week in review',
    days: [5],
    from: '15:30',
    minutes: 45,
    with: TEAM,
    link: 'https://meet.google.com/wee-krev-iew',
  },
];

/** What the demo calendar holds from one moment to another, always around today. */
export function demoEvents(from: Date, to: Date): CalendarRow[] {
  // Rows come day by day and, within a day, in the order of WEEK, not by start time: on Thursday
  // the whole-day event follows the stand-up. Days are taken whole, so a row may end before the
  // first moment or begin after the last.
  const rows: CalendarRow[] = [];
  // An event that began the day before may still run.
  const day = new Date(from.getFullYear(), from.getMonth(), from.getDate() - 1);
  // Moving the local date instead of adding 24 hours keeps the loop at midnight when the clocks
  // change. The same Date object is moved on each time, so rowOf must build its own.
  for (; day <= to; day.setDate(day.getDate() + 1)) {
    // getDay gives 0 for Sunday and 1 for Monday, which fits the habits' numbering.
    for (const habit of WEEK) if (habit.days.includes(day.getDay())) rows.push(rowOf(habit, day));
  }
  return rows;
}

/** A call that begins a few minutes after the calendar was first looked at. */
export function firstCall(firstSeen: string): CalendarRow {
  // Depends on nothing but the given moment, so the call stays put when the calendar is read again
  // with the same one.
  const start = new Date(firstSeen);
  // Seconds are cut off after the shift: first seen at 10:58:40, the call begins at 11:03:00.
  start.setMinutes(start.getMinutes() + 5, 0, 0);
  return rowAt(
    {
      key: 'first-call',
      title: 'Call with Acme',
      days: [],
      minutes: 30,
      with: ['marcus.oyelaran@acme.example', 'erik@fernhollow.example'],
      link: 'https://meet.google.com/acm-ecal-lnw',
      description: 'Price and next steps.',
    },
    start,
  );
}

function rowOf(habit: Habit, day: Date): CalendarRow {
  // Without a time, the split gives a single empty text, which Number turns into 0; the default
  // fills the minutes, and the day begins at midnight.
  const [hours = 0, minutes = 0] = (habit.from ?? '').split(':').map(Number);
  return rowAt(habit, new Date(day.getFullYear(), day.getMonth(), day.getDate(), hours, minutes));
}

/**
 * Shared by the weekly habits and the first call. It reads neither the days nor the local time of
 * the habit, so the start must already be complete.
 */
function rowAt(habit: Habit, start: Date): CalendarRow {
  const { key, title, description, location, link, minutes } = habit;
  // A copy, because the setters below change the Date itself and the start is still needed.
  const end = new Date(start);
  if (minutes) end.setMinutes(end.getMinutes() + minutes);
  else end.setDate(end.getDate() + 1);
  // Timed events are written in UTC, whole days as bare local dates. A field day on Thursday
  // therefore starts with Thursday's date and ends with Friday's.
  const write = minutes ? (time: Date) => time.toISOString() : dateOf;
  return {
    id: `${key}-${dateOf(start)}`,
    google_event_id: `google_${key}_${dateOf(start)}`,
    title,
    ...(description && { description }),
    ...(location && { location }),
    start_time: write(start),
    end_time: write(end),
    all_day: !minutes,
    attendees: (habit.with ?? []).map((email) => ({ email, name: PEOPLE[email] ?? '' })),
    ...(link && { meet_link: link }),
    status: habit.status ?? 'confirmed',
    response_status: habit.declined ? 'declined' : 'accepted',
  };
}

/** The local date, such as 2025-03-07. */
function dateOf(time: Date): string {
  // Built from local parts because toISOString would give the UTC date, which is another day
  // around midnight in most time zones.
  const two = (value: number) => String(value).padStart(2, '0');
  return `${time.getFullYear()}-${two(time.getMonth() + 1)}-${two(time.getDate())}`;
}
