import { runScript, type Step } from './scripted-step';

const CALENDAR = 'tindral-meetings/calendar-query.mjs';
const MEETINGS = 'tindral-meetings/meetings-query.mjs';

export interface Event {
  date: string;
  time: string;
  title: string;
  people?: string[];
}

export interface Meeting {
  title: string;
  date: string;
  overview?: string;
  /** The sentences that a search has found. */
  said?: string[];
}

/** Requests about the calendar or about recorded meetings. */
export function askMeetings(words: string): Step | undefined {
  const named = /^about my meeting "(.+?)"/i.exec(words);
  if (named) return runScript('Let me read it again.', MEETINGS, 'search', '--query', named[1]!);
  const about = /\bwhat did (.+?) say about (?:the |our |their )?(.+)/i.exec(words);
  if (about) {
    const query = `${about[1]} ${about[2]}`.replace(/[\s.!?]+$/, '');
    return runScript('Let me look into your meetings.', MEETINGS, 'search', '--query', query);
  }
  if (/\bwhat'?s on\b|\b(calendar|agenda|(upcoming|next) meeting)\b/i.test(words))
    return runScript('Let me look at your calendar.', CALENDAR, 'events');
  if (/\bmeetings\b/i.test(words)) return runScript('Let me look them up.', MEETINGS, 'list');
  return undefined;
}

/** How the work on one of the two skills begins. */
export function beginMeetings(instructions: string): Step | undefined {
  if (instructions.includes('calendar-query.mjs'))
    return runScript('Let me look at your calendar.', CALENDAR, 'events');
  if (instructions.includes('meetings-query.mjs'))
    return runScript('Let me look at your meetings.', MEETINGS, 'list');
  return undefined;
}

const LINK = '[Meetings](tindral://tab/meetings)';

export function showEvents(events: Event[]): string {
  if (events.length === 0) return `There is nothing on today. Your calendar is under ${LINK}.`;
  const lines = events.map(
    ({ time, title, people = [] }) =>
      `- **${time}** ${title}${people.length > 0 ? ` · ${people.join(', ')}` : ''}`,
  );
  return `This is on today:\n\n${lines.join('\n')}\n\nYou can see the whole week under ${LINK}.`;
}

export function showMeetings(meetings: Meeting[]): string {
  if (meetings.length === 0) return `No recorded meeting tells of that. They are under ${LINK}.`;
  const parts = meetings.map(({ title, date, overview, said }) => {
    const lines = said?.map((line) => `> ${line}`) ?? [overview ?? ''];
    return `**${title}**, ${date}\n\n${lines.join('\n>\n')}`;
  });
  return `${parts.join('\n\n')}\n\nYou can read all of it under ${LINK}.`;
}
