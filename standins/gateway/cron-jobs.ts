/*
 * Checks, stores and times the scheduled jobs. The schemas vet what comes in and what is read back
 * from disk; the class holds the list in memory and writes it out whole at each change.
 * Constructing it loads the file and starts the clock, which waits for one minute after another
 * and hands the due jobs to the callback until it is stopped.
 */
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { z } from 'zod';
import { isDue, parseCron } from './cron-expression';
import { readJson, writeJson } from './json-file';

const schedule = z
  .object({ kind: z.literal('cron'), expr: z.string(), tz: z.string().optional() })
  .superRefine(({ expr, tz }, context) => {
    try {
      // A trial run whose result is thrown away: whatever the expression or the time zone makes it
      // throw becomes a validation message here, instead of an error when the clock strikes.
      isDue(parseCron(expr), new Date(), tz);
    } catch (error) {
      context.addIssue({ code: 'custom', message: (error as Error).message });
    }
  });
const payload = z.object({ kind: z.literal('systemEvent'), text: z.string() });

export const newCronJob = z.object({
  name: z.string().min(1),
  description: z.string().default(''),
  enabled: z.boolean().default(true),
  schedule,
  sessionTarget: z.literal('main').default('main'),
  wakeMode: z.string().default('now'),
  payload,
});
/**
 * No defaults here: a field that the patch leaves out must stay as it is in the job.
 */
export const cronPatch = z.object({
  enabled: z.boolean().optional(),
  schedule: schedule.optional(),
  payload: payload.optional(),
});

const storedJob = newCronJob.extend({ id: z.string() });
export type CronJob = z.infer<typeof storedJob>;

const MINUTE = 60_000;
/**
 * The longest single wait, so that soon after the computer wakes a check sees how late it is.
 */
const LOOK_EVERY_MS = 1_000;
/** Whoever comes so late to a minute has slept through its beginning: its jobs are missed. */
const LATE_MS = 10_000;

export const jobsFile = (stateDir: string) => join(stateDir, 'cron', 'jobs.json');

export function readJobs(path: string): CronJob[] {
  const stored = readJson(path);
  // Anything but a list counts as no jobs, and an entry that doesn't fit the schema is skipped
  // without losing the others.
  return (Array.isArray(stored) ? stored : []).flatMap((job) => {
    const { data } = storedJob.safeParse(job);
    return data ? [data] : [];
  });
}

/**
 * The scheduled jobs, kept on disk, and the clock that sets them off. A minute that passed while the
 * gateway was away or the computer slept is over: the application offers its user what was missed.
 */
export class CronJobs {
  private jobs: CronJob[];
  private timer: NodeJS.Timeout | undefined;

  constructor(
    private readonly path: string,
    private readonly now: () => number,
    private readonly fire: (job: CronJob) => void,
  ) {
    this.jobs = readJobs(path);
    this.waitForNextMinute();
  }

  list(includeDisabled = false): CronJob[] {
    return this.jobs.filter(({ enabled }) => enabled || includeDisabled);
  }

  add(job: z.infer<typeof newCronJob>): CronJob {
    const added = { id: randomUUID(), ...job };
    this.save([...this.jobs, added]);
    return added;
  }

  update(id: string, patch: z.infer<typeof cronPatch>): CronJob {
    // The patch replaces whole fields: a new schedule without a time zone doesn't keep the old
    // one's.
    const updated = { ...this.find(id), ...patch };
    this.save(this.jobs.map((job) => (job.id === id ? updated : job)));
    return updated;
  }

  remove(id: string): void {
    // Called only for its error when the id is unknown.
    this.find(id);
    this.save(this.jobs.filter((job) => job.id !== id));
  }

  stop(): void {
    clearTimeout(this.timer);
  }

  private find(id: string): CronJob {
    const job = this.jobs.find((one) => one.id === id);
    if (!job) throw new Error(`There is no cron job ${id}.`);
    return job;
  }

  private save(jobs: CronJob[]): void {
    // Written first: if that throws, the list in memory stays as it was.
    writeJson(this.path, jobs);
    this.jobs = jobs;
  }

  private waitForNextMinute(): void {
    // The target is fixed once, so a clock that is set back can't make a finished minute come
    // again.
    const minute = this.thisMinute() + 1;
    const check = () => {
      const left = minute * MINUTE - this.now();
      if (left > 0) {
        // A timer stands still while the computer sleeps: a long one would come much too late.
        this.timer = setTimeout(check, Math.min(left, LOOK_EVERY_MS));
        return;
      }
      // The next wait begins before the jobs run, so an error in the callback doesn't end the
      // clock.
      this.waitForNextMinute();
      // For 08:30:00, a check at 08:30:00.4 has -400 left and fires; one at 08:30:20 has -20,000
      // and doesn't.
      if (left > -LATE_MS) this.fireDueJobs();
    };
    check();
  }

  private fireDueJobs(): void {
    const time = new Date(this.thisMinute() * MINUTE);
    for (const job of this.list())
      if (isDue(parseCron(job.schedule.expr), time, job.schedule.tz)) this.fire(job);
  }

  private thisMinute(): number {
    return Math.floor(this.now() / MINUTE);
  }
}
