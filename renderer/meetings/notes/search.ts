import { searchFor } from '../../app/words';
import type { MeetingRecord } from '../data/records';
import { relativeDate } from './days';

/** Whether a text stands in the title or was said. */
export function matches({ title, notes }: MeetingRecord, search: string): boolean {
  const has = searchFor(search);
  return (
    has(title) ||
    notes.some(({ transcript_segments }) => transcript_segments.some(({ text }) => has(text)))
  );
}

/** The meetings by day, in the order in which the days come first. */
export function groupByDay(
  meetings: readonly MeetingRecord[],
  now: Date,
): Map<string, MeetingRecord[]> {
  const days = new Map<string, MeetingRecord[]>();
  for (const meeting of meetings) {
    const day = relativeDate(meeting.created_at, now);
    days.set(day, [...(days.get(day) ?? []), meeting]);
  }
  return days;
}
