/*
 * Merges work and conversations into one list of calendar entries and picks from it what a day,
 * week or month shows. entriesOf gives the work readable titles, then adds the conversations that
 * have messages and that no piece of work already stands for. getTasksForView filters that list by
 * period and search and sorts it. The filter and the grid find weeks with the same startOfWeek, so
 * they agree on where one begins. durationOf is handed the present time instead of reading the
 * clock.
 */
import {
  addDays,
  addMonths,
  addWeeks,
  eachDayOfInterval,
  endOfMonth,
  endOfWeek,
  isSameDay,
  isSameMonth,
  startOfMonth,
  startOfWeek,
} from 'date-fns';
import { searchFor } from '../../app/words';
import { type Conversation, lastUse, type Work } from '../../chat';
import { summarizeAsTask } from './summarize-as-task';

/** A piece of work, or a conversation, on the day on which it began. */
export interface TaskEntry
  extends Pick<Work, 'conversationId' | 'currentAction' | 'progress' | 'activities'> {
  /**
   * The id of the work, or of the conversation where the entry stands for one.
   */
  id: string;
  /** Where it began; missing for the conversation's first message. */
  requestId?: string;
  name: string;
  status: Work['status'];
  startedAt: Date;
  endedAt?: Date;
}

export type View = 'day' | 'week' | 'month';

export function entriesOf(
  work: readonly Work[],
  conversations: readonly Conversation[],
  running: ReadonlySet<string>,
): TaskEntry[] {
  // Titles come first because hasEntry compares them with the conversation's name, which it
  // shortens through summarizeAsTask as well.
  const named = work.map((one) => ({ ...one, name: titleOf(one) }));
  // Both may say the same.
  const hasEntry = ({ id, name, createdAt }: Conversation) =>
    named.some(
      (one) =>
        one.conversationId === id &&
        isSameDay(one.startedAt, createdAt) &&
        one.name.toLowerCase() === summarizeAsTask(name).toLowerCase(),
    );
  const talks = conversations
    .filter((conversation) => conversation.messageCount > 0 && !hasEntry(conversation))
    .map((conversation): TaskEntry => {
      // A running conversation gets no end, so durationOf counts it up to now.
      const isRunning = running.has(conversation.id);
      return {
        id: conversation.id,
        conversationId: conversation.id,
        name: conversation.name,
        status: isRunning ? 'running' : 'completed',
        currentAction: isRunning ? 'Processing...' : '',
        activities: [],
        startedAt: new Date(conversation.createdAt),
        endedAt: isRunning ? undefined : new Date(lastUse(conversation)),
      };
    });
  return [...named, ...talks];
}

/**
 * "task" and "working" must be the whole name, while the other openings match whatever follows:
 * "browser task" is unfit, "Browser task for Oslo" is not.
 */
const UNFIT_NAME =
  /^(?:(?:browser |automation |search )?task$|working$|using .|status[:\s]|got it|ok|sure|i'll|let me|i will|i'm going|navigating|clicking|typing|\S+@\S)/i;
const TYPE_TITLES: Record<Work['type'], string> = {
  campaign: 'Outreach campaign',
  research: 'Research task',
  routine: 'Scheduled routine',
  task: 'Task',
};

/** What was asked for says best what it is; names made from the agent's words may say little. */
export function titleOf({ request, name, type }: Pick<Work, 'request' | 'name' | 'type'>): string {
  if (request) return summarizeAsTask(request);
  // Up to three marks are allowed; a fourth makes the name count as a sentence.
  const isSentence = (name.match(/[.:;,!?]/g)?.length ?? 0) > 3;
  const isFit = name.trim().length >= 5 && !isSentence && !UNFIT_NAME.test(name.trim());
  return isFit ? summarizeAsTask(name) : TYPE_TITLES[type];
}

/** Whole weeks, Sunday first. */
export const getWeekDates = (date: Date): Date[] =>
  eachDayOfInterval({ start: startOfWeek(date), end: endOfWeek(date) });

/** The weeks that hold the date's month. */
export const getMonthDates = (date: Date): Date[] =>
  eachDayOfInterval({
    start: startOfWeek(startOfMonth(date)),
    end: endOfWeek(endOfMonth(date)),
  });

/**
 * A month without the same day gives its last one: 31 January 2026 leads to 28 February, and a
 * step back from there to 28 January.
 */
export function move(date: Date, view: View, steps: number): Date {
  const by = { day: addDays, week: addWeeks, month: addMonths }[view];
  return by(date, steps);
}

/** The newest first. */
export function getTasksForView(
  entries: readonly TaskEntry[],
  view: View,
  date: Date,
  search: string,
): TaskEntry[] {
  const isFound = searchFor(search);
  // An invalid start date matches none of the three, so such an entry is not listed.
  const isShown = {
    day: (start: Date) => isSameDay(start, date),
    week: (start: Date) => isSameDay(startOfWeek(start), startOfWeek(date)),
    month: (start: Date) => isSameMonth(start, date),
  }[view];
  // sort works in place, but on the new array that filter returns, so the caller's entries keep
  // their order.
  return entries
    .filter(({ startedAt, name }) => isShown(startedAt) && isFound(name))
    .sort((a, b) => b.startedAt.getTime() - a.startedAt.getTime());
}

/** "1h 5m", up to now where there is no end yet. */
export function durationOf({ startedAt, endedAt }: TaskEntry, now: Date): string {
  const minutes = Math.floor(((endedAt ?? now).getTime() - startedAt.getTime()) / 60_000);
  // Hours are not turned into days: 1,500 minutes read "25h 0m".
  if (minutes >= 60) return `${Math.floor(minutes / 60)}h ${minutes % 60}m`;
  if (minutes >= 1) return `${minutes}m`;
  return endedAt ? 'Under 1m' : 'Just now';
}
