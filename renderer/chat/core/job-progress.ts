import type { BridgeApi } from '../../../bridge';
import type {
  CampaignsProgressPayload,
  EnrichProgressPayload,
  LeadProgressPayload,
  LinkedInProgressPayload,
} from '../../../bridge/agent';
import type { Conversations } from './conversations';
import { Observable } from './observable';
import type { Clock } from './surroundings';

/** The long jobs an agent starts: searches, enrichments, outreach. */
export interface Jobs {
  lead?: LeadProgressPayload;
  enrich?: EnrichProgressPayload;
  linkedIn?: LinkedInProgressPayload;
  campaigns?: CampaignsProgressPayload;
}

type Kind = keyof Jobs;

const SHOW_ENDED_MS = 4_000;
/** Searches and enrichments report every few seconds; one that long falls silent is over. */
const SILENCE_MS = 60_000;
const LEAVES_WHEN = /^(completed|stalled|error.*)$/;

/** How far the jobs of each conversation are. */
export class JobProgress {
  readonly jobs = new Observable<ReadonlyMap<string, Jobs>>(new Map());
  /** Where the latest job of a kind belongs, for reports that don't say. */
  private readonly latest = new Map<Kind, string>();
  private readonly timers = new Map<string, () => void>();

  constructor(
    private readonly conversations: Conversations,
    private readonly clock: Clock,
  ) {}

  listen(api: BridgeApi): () => void {
    const ends = [
      api.onLeadProgress((report) => this.note('lead', report, report.status === 'generating')),
      api.onEnrichProgress((report) =>
        this.note('enrich', report, report.enriched === 0 && report.total === 0),
      ),
      api.onLinkedInProgress((report) => {
        console.log('[AppContext] LinkedIn progress:', report);
        this.note('linkedIn', report, false);
      }),
      api.onCampaignsProgress((report) => {
        console.log('[AppContext] Campaigns progress:', report);
        this.note('campaigns', report, false);
      }),
    ];
    return () => {
      for (const end of ends) end();
      for (const cancel of this.timers.values()) cancel();
      this.timers.clear();
    };
  }

  /** The conversations whose agent still searches or enriches. */
  atWork(): string[] {
    return [...this.jobs.value]
      .filter(([, { lead, enrich }]) => isUnderWay(lead) || isUnderWay(enrich))
      .map(([taskId]) => taskId);
  }

  stop(taskId: string): void {
    this.forget(taskId, 'lead');
    this.forget(taskId, 'enrich');
  }

  private note<K extends Kind>(kind: K, report: NonNullable<Jobs[K]>, isStart: boolean): void {
    const known = isStart ? undefined : this.latest.get(kind);
    const taskId = report.sessionKey || known || this.conversations.activeTaskId.value;
    if (!taskId || !this.conversations.find(taskId)) return;
    this.latest.set(kind, taskId);
    this.put(taskId, { ...this.jobs.value.get(taskId), [kind]: report });

    const timer = `${taskId} ${kind}`;
    this.timers.get(timer)?.();
    this.timers.delete(timer);
    const isEnded = LEAVES_WHEN.test(report.status);
    const isPolled = kind === 'lead' || kind === 'enrich';
    if (!isEnded && !(isPolled && isUnderWay(report))) return;
    const wait = isEnded ? SHOW_ENDED_MS : SILENCE_MS;
    this.timers.set(
      timer,
      this.clock.after(wait, () => this.forget(taskId, kind)),
    );
  }

  private forget(taskId: string, kind: Kind): void {
    const jobs = this.jobs.value.get(taskId);
    if (!jobs?.[kind]) return;
    const { [kind]: _, ...rest } = jobs;
    this.put(taskId, rest);
  }

  private put(taskId: string, jobs: Jobs): void {
    this.jobs.set(new Map(this.jobs.value).set(taskId, jobs));
  }
}

function isUnderWay(job: { status: string } | undefined): boolean {
  const status = job?.status;
  return !!status && status !== 'completed_no_results' && !LEAVES_WHEN.test(status);
}
