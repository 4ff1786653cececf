import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { newFolder } from '../../bridge/shared/folder-fixture';
import { type CronJob, CronJobs, cronPatch, newCronJob } from './cron-jobs';

test('a job whose minute passed during a restart runs once, and not hours later', () => {
  const folder = newFolder('cron');
  vi.useFakeTimers({ now: new Date('2026-03-06T08:00:00Z') });
  onTestFinished(() => {
    vi.useRealTimers();
  });
  const fired: string[] = [];
  const open = () =>
    new CronJobs(join(folder, 'jobs.json'), Date.now, () => fired.push(new Date().toISOString()));
  const runAt = (time: string, minutes: number, change = (_: CronJobs) => {}) => {
    vi.setSystemTime(new Date(`2026-03-${time}Z`));
    const jobs = open();
    change(jobs);
    vi.advanceTimersByTime(minutes * 60_000);
    jobs.stop();
  };

  const first = open();
  const schedule = { kind: 'cron', expr: '30 8 * * *', tz: 'UTC' };
  const payload = { kind: 'systemEvent', text: 'Look' };
  first.add(newCronJob.parse({ name: 'Routine', schedule, payload }));
  first.stop();

  runAt('06T08:30:20', 2, (jobs) => {
    const [{ id }] = jobs.list() as [CronJob];
    jobs.update(id, cronPatch.parse({ schedule, payload: { ...payload, text: 'Look again' } }));
  });
  runAt('06T08:33:00', 2);
  runAt('07T11:00:00', 60);
  expect(fired).toEqual(['2026-03-06T08:31:00.000Z']);
});
