import { z } from 'zod';
import type { Routine } from '../../bridge/routines';
import type { GatewayClient } from '../agent/gateway/gateway-client';
import { buildContextualPrompt } from './prompt';
import type { RoutineStore } from './routine-store';
import { scheduleToCronExpr, timeZone } from './schedule';

/** Marks our jobs among those that the gateway has from elsewhere. */
const JOB_PREFIX = 'Tindral Routine: ';

const job = z.object({ id: z.string(), name: z.string() });
const jobList = z.object({ jobs: z.array(job) });
type KnownJob = z.infer<typeof job>;
const newJob = job.pick({ id: true });

/**
 * Gives every routine its one job in the gateway, which does the timing. Requests wait for each other
 * and look at the routine when their turn comes, so that no two of them can make a second job.
 */
export class GatewayJobs {
  private queue: Promise<void> = Promise.resolve();

  constructor(
    private readonly gateway: Pick<GatewayClient, 'callGatewayMethod' | 'isConnected'>,
    private readonly store: RoutineStore,
  ) {}

  /** Brings one routine's job up to date; without a connection the next full sync does. */
  syncRoutineToGateway(id: string): Promise<void> {
    return this.inTurn(`The job of ${id} could not be brought up to date`, () => this.syncOne(id));
  }

  removeRoutineFromGateway({ id, gatewayJobId }: Routine): Promise<void> {
    return this.inTurn(`The job of ${id} could not be removed`, async () => {
      if (gatewayJobId) await this.remove(gatewayJobId);
    });
  }

  /** Brings all of them up to date, and ends the jobs of routines that are no more. */
  async syncAllToGateway(): Promise<void> {
    let jobs: KnownJob[] | undefined;
    this.inTurn('The jobs could not be listed', async () => {
      jobs = await this.list();
    });
    for (const { id, name } of this.store.list())
      this.inTurn(`The job of "${name}" could not be brought up to date`, () =>
        this.syncOne(id, jobs),
      );
    await this.inTurn('Jobs without a routine could not be removed', async () => {
      // A file that could not be read may have known whose they are.
      if (!jobs || this.store.file === 'unreadable') return;
      const claimed = new Set(this.store.list().map(({ gatewayJobId }) => gatewayJobId));
      const isLeftOver = ({ id, name }: KnownJob) =>
        name.startsWith(JOB_PREFIX) && !claimed.has(id);
      for (const { id } of jobs.filter(isLeftOver)) await this.remove(id);
    });
  }

  private inTurn(failure: string, work: () => Promise<void>): Promise<void> {
    this.queue = this.queue.then(async () => {
      if (!this.gateway.isConnected()) return;
      await work().catch((error) => console.error(`[Cron] ${failure}:`, error));
    });
    return this.queue;
  }

  private async syncOne(id: string, knownJobs?: KnownJob[]): Promise<void> {
    const routine = this.store.get(id);
    if (!routine) return;
    const jobs = knownJobs ?? (await this.list().catch(() => undefined));
    // Without the list, a routine that has a job would get a second one.
    if (!jobs && routine.gatewayJobId) return;
    const { name, enabled, schedule, payload, ...rest } = jobOf(routine);
    const known = this.findJob(routine, jobs ?? []);
    if (known) {
      const patch = { enabled, schedule, payload };
      await this.gateway.callGatewayMethod('cron.update', { id: known.id, patch });
      if (known.id !== routine.gatewayJobId) this.store.change(id, { gatewayJobId: known.id });
      return;
    }
    const whole = { name, enabled, schedule, payload, ...rest };
    const added = newJob.parse(await this.gateway.callGatewayMethod('cron.add', whole));
    console.log(`[Cron] Created gateway job ${added.id} for "${name}": ${schedule.expr}`);
    // Deleted while the gateway was at it.
    if (!this.store.change(id, { gatewayJobId: added.id })) await this.remove(added.id);
  }

  /** The routine's own job, else one of its name that belongs to no other. */
  private findJob({ id, name, gatewayJobId }: Routine, jobs: KnownJob[]): KnownJob | undefined {
    const others = this.store.list().filter((routine) => routine.id !== id);
    const isFree = (job: KnownJob) => others.every((other) => other.gatewayJobId !== job.id);
    return (
      jobs.find((job) => job.id === gatewayJobId) ??
      jobs.find((job) => job.name === jobName(name) && isFree(job))
    );
  }

  private async list(): Promise<KnownJob[]> {
    const answer = await this.gateway.callGatewayMethod('cron.list', { includeDisabled: true });
    return jobList.parse(answer).jobs;
  }

  private async remove(id: string): Promise<void> {
    await this.gateway.callGatewayMethod('cron.remove', { id });
    console.log(`[Cron] Removed gateway job ${id}`);
  }
}

function jobOf(routine: Routine) {
  const { name, description, enabled, schedule } = routine;
  return {
    name: jobName(name),
    description,
    enabled,
    schedule: { kind: 'cron', expr: scheduleToCronExpr(schedule), tz: timeZone() },
    sessionTarget: 'main',
    wakeMode: 'now',
    payload: { kind: 'systemEvent', text: buildContextualPrompt(routine) },
  };
}

function jobName(routineName: string): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what must go
  return JOB_PREFIX + routineName.replace(/[\x00-\x1f\x7f]/g, '').trim();
}
