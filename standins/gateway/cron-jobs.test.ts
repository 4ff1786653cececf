/*
 * Moves a fake clock past a job's minute in four ways and expects exactly one run. The same file
 * is opened twice, so the second scheduler starts with the jobs that the first one stored.
 */
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { newFolder } from '../../bridge/shared/folder-fixture';
import { CronJobs, newCronJob } from './cron-jobs';

test('a job runs on its minute, and not later when the computer slept or the gateway was away', () => {
  const file = join(newFolder('cron'), 'jobs.json');
  vi.useFakeTimers({ now: new Date('2026-03-06T08:29:00Z') });
  onTestFinished(() => void vi.useRealTimers());
  const fired: string[] = [];
  const open = () => new CronJobs(file, Date.now, () => fired.push(new Date().toISOString()));

  const jobs = open();
  const schedule = { kind: 'cron', expr: '30 8 * * *', tz: 'UTC' };
  const payload = { kind: 'systemEvent', text: 'Look' };
  jobs.add(newCronJob.parse({ name: 'Routine', schedule, payload }));
  jobs.add(newCronJob.parse({ name: 'Off', schedule, payload, enabled: false }));
  // Goes from 08:29:00 to 08:30:30: the enabled job fires at 08:30:00, the disabled one does not.
  vi.advanceTimersByTime(90_000);
  // The computer's clock is put right.
  vi.setSystemTime(new Date('2026-03-06T08:30:25Z'));
  // The clock went back five seconds within a minute that has already fired; the scheduler waits
  // for 08:31 and must not repeat 08:30.
  vi.advanceTimersByTime(60_000);
  vi.setSystemTime(new Date('2026-03-07T08:30:20Z'));
  // The awaited minute is now a day old, so it is dropped, although the job's own minute is still
  // running.
  vi.advanceTimersByTime(2 * 60_000);
  jobs.stop();

  vi.setSystemTime(new Date('2026-03-08T08:30:20Z'));
  const again = open();
  vi.advanceTimersByTime(2 * 60_000);
  again.stop();
  expect(fired).toEqual(['2026-03-06T08:30:00.000Z']);
});
