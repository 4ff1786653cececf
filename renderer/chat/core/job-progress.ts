/*
 * Keeps the latest report of each kind of long job per conversation and publishes them as one
 * observable map. `listen` passes the bridge's events to `note`, which stores a report and, once
 * it has ended, has the clock call `forget` a little later. Changes go through `put`, which sets a
 * new map and leaves the old one as it was.
 */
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

/** How far the jobs of each conversation are. */
export class JobProgress {
  readonly jobs = new Observable<ReadonlyMap<string, Jobs>>(new Map());
  private readonly timers = new Map<string, () => void>();

  constructor(
    private readonly conversations: Conversations,
    private readonly clock: Clock,
  ) {}

  listen(api: BridgeApi): () => void {
    const ends = [
      api.onLeadProgress((report) => this.note('lead', report)),
      api.onEnrichProgress((report) => this.note('enrich', report)),
      api.onLinkedInProgress((report) => {
        console.log('[AppContext] LinkedIn progress:', report);
        this.note('linkedIn', report);
      }),
      api.onCampaignsProgress((report) => {
        console.log('[AppContext] Campaigns progress:', report);
        this.note('campaigns', report);
      }),
    ];
    return () => {
      // Unsubscribing comes first, so no late report can start a timer after the rest are
      // cancelled.
      for (const end of ends) end();
      for (const cancel of this.timers.values()) cancel();
      this.timers.clear();
    };
  }

  /** The conversations whose agent still searches or enriches. */
  atWork(): string[] {
    // An ended job no longer counts here, though it stays in `jobs` until its timer runs out.
    return [...this.jobs.value]
      .filter(([, { lead, enrich }]) => (lead && !lead.ended) || (enrich && !enrich.ended))
      .map(([taskId]) => taskId);
  }

  stop(taskId: string): void {
    this.forget(taskId, 'lead');
    this.forget(taskId, 'enrich');
  }

  private note<K extends Kind>(kind: K, report: NonNullable<Jobs[K]>): void {
    const taskId = report.sessionKey;
    // Reports for a conversation that isn't in the list are dropped, so they leave no entry
    // behind.
    if (!this.conversations.find(taskId)) return;
    this.put(taskId, { ...this.jobs.value.get(taskId), [kind]: report });

    const timer = `${taskId} ${kind}`;
    // A newer report of the same kind calls off the pending removal. Otherwise a job that ended at
    // 0 s and began again at 2 s would vanish at 4 s while running.
    this.timers.get(timer)?.();
    this.timers.delete(timer);
    if (!report.ended) return;
    this.timers.set(
      timer,
      this.clock.after(SHOW_ENDED_MS, () => this.forget(taskId, kind)),
    );
  }

  private forget(taskId: string, kind: Kind): void {
    const jobs = this.jobs.value.get(taskId);
    // Nothing is published when the kind is already gone, as when a timer fires after `stop`.
    if (!jobs?.[kind]) return;
    const { [kind]: _, ...rest } = jobs;
    this.put(taskId, rest);
  }

  private put(taskId: string, jobs: Jobs): void {
    this.jobs.set(new Map(this.jobs.value).set(taskId, jobs));
  }
}
