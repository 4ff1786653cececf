/*
 * Keeps a list of outreach outcomes in memory, mirrors it to a JSON file and computes statistics
 * from it. initialize loads the file once; logOutcome checks the input, adds the time fields,
 * appends a record and waits for a write shared with other calls. The statistics read the list in
 * memory, so they see a record before it is on disk. After end nothing is written any more.
 */
import { existsSync, readFileSync, renameSync } from 'node:fs';
import { z } from 'zod';
import type { OutcomeContext } from '../../bridge/deals';
import { damagedName, writeJsonFile } from '../shell/write-file';
import { isStorable, moment, newId } from './values';

const MAX_LOGS = 10_000;
const OUTCOMES = [
  'positive_reply',
  'negative_reply',
  'no_reply',
  'bounce',
  'unsubscribe',
  'meeting_booked',
  'connection_accepted',
  'connection_ignored',
  'profile_view',
  'click',
  'open',
] as const;
/**
 * The numerator of positiveRate. An open or a click counts in the total but not here.
 */
const POSITIVE = ['positive_reply', 'meeting_booked', 'connection_accepted'] as const;
/**
 * In the order of getDay, where 0 is Sunday; another order would mislabel the days.
 */
const WEEKDAYS = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday'];

const text = z.string().optional();
/**
 * null is accepted and becomes undefined, so later code has one kind of missing to deal with.
 */
const circumstance = (name: string) =>
  z
    .string(`The ${name} is not a text`)
    .nullish()
    .transform((given) => given ?? undefined);
const circumstances = {
  persona: circumstance('persona'),
  industry: circumstance('industry'),
  companySize: circumstance('company size'),
  subjectLine: circumstance('subject line'),
  emailAngle: circumstance('e-mail angle'),
};
/**
 * Checks records read from the file as well as new ones. The loose objects keep fields not named
 * here, so these survive loading and rewriting.
 */
const outcomeLog = z.looseObject({
  id: z.string(),
  actionType: z.string(),
  outcome: z.string(),
  context: z.looseObject({
    ...circumstances,
    sendTime: z.iso.datetime(),
    dayOfWeek: z.string(),
    timeOfDay: z.string(),
  }),
  sessionId: text,
  accountDomain: text,
  contactEmail: text,
  templateId: text,
  responseTime: z.number().optional(),
  timestamp: z.iso.datetime(),
});

/** What was done, what came of it, and in which circumstances. Times are ISO texts. */
export type OutcomeLog = z.infer<typeof outcomeLog>;
type Dimension = 'persona' | 'industry' | 'subjectLine' | 'emailAngle' | 'dayOfWeek' | 'timeOfDay';
type Filter = Partial<Record<Dimension | 'companySize' | 'actionType' | 'templateId', string>>;
type Metadata = Partial<
  Pick<OutcomeLog, 'sessionId' | 'accountDomain' | 'contactEmail' | 'templateId' | 'responseTime'>
>;

/**
 * The messages are worded for the caller: logOutcome throws the first of them as its error.
 */
const newOutcome = z.object(
  {
    actionType: z
      .string('The outcome needs an action type')
      .min(1, 'The outcome needs an action type'),
    outcome: z.string('The outcome is missing').min(1, 'The outcome is missing'),
    context: z
      .looseObject(
        {
          ...circumstances,
          sendTime: moment('The send time is not a time').nullish(),
        },
        'The outcome needs a context, even an empty one',
      )
      .refine(isStorable, 'The context holds something that can’t be stored'),
  },
  'That is not an outcome',
);

/** Remembers what came of the user's outreach, and counts it. */
export class OutcomeLogger {
  /**
   * Oldest first; the cut in logOutcome and getRecentLogs both rely on this order.
   */
  private logs: OutcomeLog[] = [];
  private isRead = false;
  private isOver = false;
  /**
   * The write that is scheduled but hasn't begun; calls arriving meanwhile wait for the same one.
   */
  private writing: Promise<void> | undefined;

  constructor(private readonly path: string) {}

  /** A damaged file is put aside, and a damaged record left out: years of outcomes are in there. */
  initialize(): void {
    if (this.isRead) return;
    // Set before reading, so a file that can't be read is not tried again on each outcome.
    this.isRead = true;
    if (!existsSync(this.path)) return;
    try {
      const stored = z.array(z.unknown()).parse(JSON.parse(readFileSync(this.path, 'utf8')));
      // A record that fails the check has no data and becomes an empty list, which flatMap drops.
      this.logs = stored.flatMap((log) => outcomeLog.safeParse(log).data ?? []);
      console.log(`[OutcomeLogger] Loaded ${this.logs.length} existing logs`);
      // Only a file without losses ends here; a damaged record or an unreadable file goes on to be
      // put aside.
      if (this.logs.length === stored.length) return;
      console.error(`[OutcomeLogger] Left out ${stored.length - this.logs.length} damaged logs`);
    } catch (error) {
      console.error('[OutcomeLogger] Error loading logs:', error);
    }
    this.putAside();
    // Comes after the renaming, or it would overwrite the damaged file. When nothing could be read
    // the list is empty, and the next outcome creates the file.
    if (this.logs.length > 0) this.write();
  }

  /** From now on the file is somebody else's. */
  end(): void {
    // Checked in write itself, so it also stops a write that is already scheduled.
    this.isOver = true;
  }

  /** Resolves once the outcome is on disk. Those that arrive together are written together. */
  async logOutcome(
    actionType: string,
    outcome: string,
    context: OutcomeContext,
    metadata: Metadata = {},
  ): Promise<OutcomeLog> {
    const { data, error } = newOutcome.safeParse({ actionType, outcome, context });
    if (error) throw new Error(error.issues[0]?.message);
    // Loading replaces the whole list, so it has to happen before the new record joins it.
    this.initialize();
    const now = new Date();
    const sendTime = data.context.sendTime ?? now;
    // The given context is spread first, so the day and time of day worked out from sendTime win
    // over values the caller sent along. parse throws when the metadata has a wrong type, before
    // anything is added.
    const log = outcomeLog.parse({
      id: newId('log'),
      actionType,
      outcome,
      context: {
        ...data.context,
        sendTime: sendTime.toISOString(),
        dayOfWeek: WEEKDAYS[sendTime.getDay()],
        timeOfDay: partOfDay(sendTime.getHours()),
      },
      ...metadata,
      timestamp: now.toISOString(),
    });
    // slice(-9999) leaves room for one more: with 10,000 records the oldest goes and the total
    // stays 10,000.
    this.logs = [...this.logs.slice(1 - MAX_LOGS), log];
    // The first call schedules the write and those before it runs add their records to the same
    // list, so ten calls in a row cost one write, not ten.
    this.writing ??= new Promise<void>((resolve) => {
      setImmediate(() => {
        // Cleared before writing, so an outcome that comes later schedules a write of its own.
        this.writing = undefined;
        this.write();
        resolve();
      });
    });
    await this.writing;
    console.log(`[OutcomeLogger] Logged ${actionType} → ${outcome}`);
    return log;
  }

  getStats(filter: Filter = {}) {
    return count(this.logs.filter((log) => matches(log, filter)));
  }

  /** How each value of a dimension does, the best first; values with few records are left out. */
  getTopPatterns(dimension: Dimension, actionType?: string, minSampleSize = 10) {
    const groups = new Map<string, OutcomeLog[]>();
    for (const log of this.logs) {
      const value = log.context[dimension];
      // Records without this dimension form no group, so they don't lower anyone's rate.
      if (!value || (actionType && log.actionType !== actionType)) continue;
      const group = groups.get(value);
      if (group) group.push(log);
      else groups.set(value, [log]);
    }
    // The sort is stable: values with equal rates stay in the order in which they first appeared
    // in the log.
    return [...groups]
      .filter(([, logs]) => logs.length >= minSampleSize)
      .map(([value, logs]) => ({ value, ...count(logs) }))
      .sort((a, b) => b.positiveRate - a.positiveRate);
  }

  /** For each outcome the mean of the response times that are known. */
  getAverageResponseTimes(): Record<string, number | undefined> {
    return Object.fromEntries(
      OUTCOMES.map((outcome) => {
        // Compared with undefined, since a response time of 0 is known and belongs in the mean.
        const times = this.logs.flatMap((log) =>
          log.outcome === outcome && log.responseTime !== undefined ? [log.responseTime] : [],
        );
        const sum = times.reduce((total, time) => total + time, 0);
        return [outcome, times.length > 0 ? sum / times.length : undefined];
      }),
    );
  }

  getRecentLogs(limit = 100): OutcomeLog[] {
    // slice(-0) would return the whole list, so 0 and negative limits are caught first.
    return limit > 0 ? this.logs.slice(-limit) : [];
  }

  clearLogs(): void {
    this.logs = [];
    this.write();
  }

  private putAside(): void {
    try {
      renameSync(this.path, damagedName(this.path));
    } catch (error) {
      console.error('[OutcomeLogger] Error keeping the damaged logs:', error);
    }
  }

  /**
   * Writes the whole list and catches its own failure, so callers go on with what is in memory.
   */
  private write(): void {
    if (this.isOver) return;
    try {
      writeJsonFile(this.path, this.logs, { mode: 0o600 });
    } catch (error) {
      // The next one writes them all again.
      console.error('[OutcomeLogger] Error saving logs:', error);
    }
  }
}

/**
 * The bounds belong to the later part: 12 is afternoon and 17 is evening.
 */
function partOfDay(hour: number): string {
  if (hour < 12) return 'morning';
  return hour < 17 ? 'afternoon' : 'evening';
}

function matches(log: OutcomeLog, filter: Filter): boolean {
  // These two lie on the record itself; what remains of the filter is looked up in its context.
  // Empty values restrict nothing, so an empty filter matches every record.
  const { actionType, templateId, ...context } = filter;
  return (
    (!actionType || log.actionType === actionType) &&
    (!templateId || log.templateId === templateId) &&
    Object.entries(context).every(([field, value]) => !value || log.context[field] === value)
  );
}

function count(logs: OutcomeLog[]) {
  // Outcomes outside the known list are still part of the total, so they lower the rate without a
  // count of their own.
  const of = (outcome: string) => logs.filter((log) => log.outcome === outcome).length;
  const byOutcome = Object.fromEntries(OUTCOMES.map((outcome) => [outcome, of(outcome)]));
  const positive = POSITIVE.reduce((sum, outcome) => sum + (byOutcome[outcome] ?? 0), 0);
  const total = logs.length;
  return { total, byOutcome, positiveRate: total > 0 ? positive / total : 0 };
}
