import { addHours, addMinutes, lightFormat, startOfHour } from 'date-fns';

/** What the form holds, as its fields write it. */
export interface NewEvent {
  title: string;
  /** "2025-03-07" */
  date: string;
  /** "15:00" */
  start: string;
  end: string;
  description: string;
}

/** Half an hour from the next full one; late in the evening that is tomorrow. */
export function proposeEvent(now: Date): NewEvent {
  const start = roundToNextHour(now);
  return {
    title: '',
    date: toDateValue(start),
    start: toTimeValue(start),
    end: toTimeValue(addMinutes(start, 30)),
    description: '',
  };
}

export const roundToNextHour = (now: Date): Date => addHours(startOfHour(now), 1);
export const toDateValue = (date: Date): string => lightFormat(date, 'yyyy-MM-dd');
export const toTimeValue = (date: Date): string => lightFormat(date, 'HH:mm');

/** What the backend is asked for; throws what is to be mended first. */
export function toRequest({ title, date, start, end, description }: NewEvent) {
  if (!title.trim()) throw new Error('Title is required');
  // Without a zone these are local times.
  const [from, to] = [new Date(`${date}T${start}`), new Date(`${date}T${end}`)];
  if (Number.isNaN(from.getTime()) || Number.isNaN(to.getTime())) {
    throw new Error('Invalid date or time values');
  }
  if (to <= from) throw new Error('End time must be after start time');
  return {
    title: title.trim(),
    start: from.toISOString(),
    end: to.toISOString(),
    ...(description.trim() && { description: description.trim() }),
  };
}
