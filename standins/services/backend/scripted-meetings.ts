/*
 * Answers questions about the calendar and recorded meetings by calling their programs and putting
 * the results into Markdown. askMeetings and beginMeetings choose the first call. A search then
 * comes back to goOnWithMeetings, which opens the first hit when the user asked something about
 * one meeting, and answerFrom picks the fitting lines from its transcript. Nothing is stored
 * between these turns: questionIn finds the question again in the messages, so it has to stay in
 * the conversation.
 */
import { type ModelMessage, textOf } from './model-messages';
import { CALENDAR, MEETINGS, runScript, type Step } from './scripted-step';

export interface Event {
  date: string;
  time: string;
  /** Its end, when that is on another day. */
  until?: string;
  title: string;
  people?: string[];
}

/** What is on, from a day on. */
export interface Day {
  from: string;
  days: number;
  events: Event[];
}

export interface Meeting {
  id: string;
  title: string;
  date: string;
  overview?: string;
  /** The sentences that a search has found. */
  said?: string[];
}

/**
 * Group 1 is the title, group 2 the question after the colon, which may be empty. In `about my
 * meeting "Kickoff": who pays?` they are Kickoff and "who pays?". askMeetings needs the first,
 * questionIn the second.
 */
const ABOUT_ONE = /\babout my meeting "(.+?)"[^:]*: ?([\s\S]*)/i;

/** Requests about the calendar or about recorded meetings. */
export function askMeetings(words: string): Step | undefined {
  const named = ABOUT_ONE.exec(words);
  if (named) return runScript('Let me read it again.', MEETINGS, 'search', '--query', named[1]!);
  const about = /\bwhat did (.+?) say about (?:the |our |their )?(.+)/i.exec(words);
  if (about) {
    const query = `${about[1]} ${about[2]}`.replace(/[\s.!?]+$/, '');
    return runScript('Let me look into your meetings.', MEETINGS, 'search', '--query', query);
  }
  if (/\bwhat'?s on\b|\b(calendar|agenda|(upcoming|next) meeting)\b/i.test(words))
    return runScript('Let me look at your calendar.', CALENDAR, 'events', ...daysIn(words));
  if (/\bmeetings\b/i.test(words)) return runScript('Let me look them up.', MEETINGS, 'list');
  return undefined;
}

const WEEKDAYS = ['mon', 'tues', 'wednes', 'thurs', 'fri', 'satur', 'sun'];

/** The days that a question is about, as the calendar's program takes them. Today when it names none. */
function daysIn(words: string): string[] {
  const now = new Date();
  // Counts from Monday as 0, to agree with WEEKDAYS; getDay gives 0 for Sunday, which becomes 6.
  const today = (now.getDay() + 6) % 7;
  const from = (ahead: number, days = 1) => {
    // A day past the end of the month rolls over into the next one.
    const first = new Date(now.getFullYear(), now.getMonth(), now.getDate() + ahead);
    // The en-CA locale writes the local date as year-month-day; toISOString would give the UTC
    // date, which can be a day off.
    return ['--date', first.toLocaleDateString('en-CA'), '--days', String(days)];
  };
  if (/\btomorrow\b/i.test(words)) return from(1);
  // Has to stand before the plain "week" test, which would match too. On a Wednesday (2) it starts
  // 5 days ahead, on Monday; plain "week" covers the 5 days from today to Sunday.
  if (/\bnext week\b/i.test(words)) return from(7 - today, 7);
  if (/\bweek\b/i.test(words)) return from(0, 7 - today);
  const day = WEEKDAYS.findIndex((name) => new RegExp(`\\b${name}day\\b`, 'i').test(words));
  // The next such day, today included: Friday (4) asked for on a Saturday (5) is 6 days ahead, on
  // a Friday it is 0.
  return day < 0 ? [] : from((day - today + 7) % 7);
}

/** Goes on from the meetings that were found: the one that was asked about is read whole. */
export function goOnWithMeetings(meetings: Meeting[], messages: ModelMessage[]): Step {
  // An empty question counts as none, so the hits are then listed instead of opened.
  const [meeting] = meetings;
  return meeting && questionIn(messages)
    ? runScript('Let me look for that in it.', MEETINGS, 'show', '--id', meeting.id)
    : { text: showMeetings(meetings) };
}

/** What was said on the subject of the question, or else what the meeting was about. */
export function answerFrom(
  { transcript = [], ...meeting }: Meeting & { transcript?: string[] },
  messages: ModelMessage[],
): string {
  const words =
    questionIn(messages)
      ?.toLowerCase()
      .match(/\p{L}{5,}/gu) ?? [];
  // One shared word of five letters or more is enough, in upper or lower case. Without a hit, said
  // stays undefined and showMeetings falls back on the overview.
  const said = transcript.filter((line) => words.some((word) => line.toLowerCase().includes(word)));
  return showMeetings([{ ...meeting, said: said.length > 0 ? said : undefined }]);
}

const questionIn = (messages: ModelMessage[]) =>
  messages
    .filter(({ role }) => role === 'user')
    .map(({ content }) => textOf(content))
    .findLast((text) => text.trim())
    ?.match(ABOUT_ONE)?.[2];

/** How the work on one of the two skills begins. */
export function beginMeetings(instructions: string): Step | undefined {
  if (instructions.includes(CALENDAR))
    return runScript('Let me look at your calendar.', CALENDAR, 'events');
  if (instructions.includes(MEETINGS))
    return runScript('Let me look at your meetings.', MEETINGS, 'list');
  return undefined;
}

const LINK = '[Meetings](tindral://tab/meetings)';

export function showEvents({ from, days, events }: Day): string {
  // Noon without a zone is read as local time. A bare date would be read as midnight UTC, which is
  // still the day before in zones west of it.
  const first = new Date(`${from}T12:00`);
  const last = new Date(first.getFullYear(), first.getMonth(), first.getDate() + days - 1);
  const isToday = first.toDateString() === new Date().toDateString();
  const when =
    days > 1 ? `from ${dayName(first)} to ${dayName(last)}` : isToday ? 'today' : dayName(first);
  if (events.length === 0) return `There is nothing on ${when}. Your calendar is under ${LINK}.`;
  const lines = events.map(
    ({ date, time, until, title, people = [] }) =>
      `- ${days > 1 ? `${dayName(new Date(`${date}T12:00`))}, ` : ''}**${time}${until ? ` until ${until}` : ''}** ${title}${people.length > 0 ? ` · ${people.join(', ')}` : ''}`,
  );
  return `This is on ${when}:\n\n${lines.join('\n')}\n\nYou can see the whole week under ${LINK}.`;
}

const dayName = (date: Date) =>
  date.toLocaleDateString('en-GB', { weekday: 'long', day: 'numeric', month: 'long' });

function showMeetings(meetings: Meeting[]): string {
  if (meetings.length === 0) return `No recorded meeting tells of that. They are under ${LINK}.`;
  const parts = meetings.map(({ title, date, overview, said }) => {
    const lines = said?.map((line) => `> ${line}`) ?? [overview ?? ''];
    return `**${title}**, ${date}\n\n${lines.join('\n>\n')}`;
  });
  return `${parts.join('\n\n')}\n\nYou can read all of it under ${LINK}.`;
}
