/*
 * Gathers the progress reports from the bridge into one list of jobs for each conversation.
 * `listen` gives each report a job id, `note` puts it in the place of what was known of that job,
 * and then `onReport` hears of it. Ended jobs leave the list by a timer, except those that end
 * without results. Each change sets a new map, so a list once read is not altered later.
 */
import type { BridgeApi } from '../../../../bridge';
import type {
  CampaignsProgressPayload,
  EnrichProgressPayload,
  LeadProgressPayload,
  LinkedInProgressPayload,
} from '../../../../bridge/agent';
import { Observable } from '../../../app/observable';
import type { Conversations } from '../conversations';
import type { Clock } from '../surroundings';

interface Reports {
  lead: LeadProgressPayload;
  enrich: EnrichProgressPayload;
  linkedin: LinkedInProgressPayload;
  campaigns: CampaignsProgressPayload;
}

/** A long job that an agent started: a search, an enrichment, outreach. */
export type Job = {
  /**
   * Indexing the mapped type makes a union of four shapes, so that checking `kind` also settles
   * the type of `progress`.
   */
  [Kind in keyof Reports]: { id: string; kind: Kind; progress: Reports[Kind] };
}[keyof Reports];

const SHOW_ENDED_MS = 4_000;
const NO_RESULTS = 'completed_no_results';
const NONE: readonly Job[] = [];

/** How far the jobs of each conversation are. */
export class JobProgress {
  readonly jobs = new Observable<ReadonlyMap<string, readonly Job[]>>(new Map());
  private readonly timers = new Map<string, () => void>();

  constructor(
    private readonly conversations: Conversations,
    private readonly clock: Clock,
    private readonly onReport: (conversationId: string, job: Job) => void,
  ) {}

  listen(api: BridgeApi): () => void {
    const ends = [
      api.onLeadProgress((progress) => {
        this.note({ id: `lead ${progress.tableId}`, kind: 'lead', progress });
      }),
      api.onEnrichProgress((progress) => {
        // The column belongs to the id, so two columns of one table are two jobs.
        const id = `enrich ${progress.tableId} ${progress.columnName}`;
        this.note({ id, kind: 'enrich', progress });
      }),
      api.onLinkedInProgress((progress) => {
        // With a fixed id, a conversation has one such entry, and a new report replaces the last.
        this.note({ id: 'linkedin', kind: 'linkedin', progress });
      }),
      api.onCampaignsProgress((progress) => {
        this.note({ id: 'campaigns', kind: 'campaigns', progress });
      }),
    ];
    return () => {
      for (const end of ends) end();
      for (const cancel of this.timers.values()) cancel();
      this.timers.clear();
    };
  }

  of(conversationId: string): readonly Job[] {
    return this.jobs.value.get(conversationId) ?? NONE;
  }

  /** The conversations whose agent still searches or enriches. */
  atWork(): string[] {
    return [...this.jobs.value.keys()].filter((conversationId) => this.isAtWork(conversationId));
  }

  isAtWork(conversationId: string): boolean {
    return this.of(conversationId).some(
      ({ kind, progress }) => (kind === 'lead' || kind === 'enrich') && !progress.ended,
    );
  }

  stop(conversationId: string): void {
    // Ended searches and enrichments go as well. This only changes the list and tells the agent
    // nothing.
    this.keep(conversationId, ({ kind }) => kind !== 'lead' && kind !== 'enrich');
  }

  dropEnded(conversationId: string): void {
    this.keep(conversationId, ({ progress }) => !progress.ended);
  }

  private note(job: Job): void {
    const conversationId = job.progress.sessionKey;
    if (!this.conversations.find(conversationId)) return;
    const known = this.of(conversationId);
    // A search is known before it has its table, an enrichment before its column is sure.
    const own = known.find(({ id }) => id === job.id);
    const isReplaced = (other: Job) => other === own || isForerunner(other, job, own);
    const place = known.findIndex(isReplaced);
    const others = known.filter((other) => !isReplaced(other));
    // All jobs before the first replaced one are kept, so its index holds in `others` too. When B
    // of A, B, C is replaced, `place` is 1 and the new entry lands between A and C.
    this.put(conversationId, others.toSpliced(place < 0 ? others.length : place, 0, job));
    // After `put`, because a listener that asks `isAtWork` must find this report counted.
    this.onReport(conversationId, job);

    const timer = `${conversationId} ${job.id}`;
    // Any new report calls off the pending removal; otherwise a job that begins again under the
    // same id would vanish by its former end.
    this.timers.get(timer)?.();
    this.timers.delete(timer);
    // That nothing was found stays until the next search, or until the user goes on to something else.
    if (!job.progress.ended || job.progress.status === NO_RESULTS) return;
    this.timers.set(
      timer,
      this.clock.after(SHOW_ENDED_MS, () => this.keep(conversationId, ({ id }) => id !== job.id)),
    );
  }

  private keep(conversationId: string, isKept: (job: Job) => boolean): void {
    this.put(conversationId, this.of(conversationId).filter(isKept));
  }

  private put(conversationId: string, jobs: readonly Job[]): void {
    const next = new Map(this.jobs.value);
    // A conversation without jobs has no key, rather than an empty list.
    if (jobs.length > 0) next.set(conversationId, jobs);
    else next.delete(conversationId);
    this.jobs.set(next);
  }
}

/** Whether this is how a job was known before. `own` is what it has told itself, or the one before it. */
function isForerunner(known: Job, job: Job, own: Job | undefined): boolean {
  if (known.kind === 'lead') {
    const { tableId, status } = known.progress;
    const isBeginning = !own || own.progress.ended !== undefined;
    return job.kind === 'lead' && isBeginning && (tableId === '' || status === NO_RESULTS);
  }
  // An entry of the same table with a total of 0 gives way to the first report under another
  // column that has a total.
  return (
    !own &&
    known.kind === 'enrich' &&
    job.kind === 'enrich' &&
    known.progress.tableId === job.progress.tableId &&
    known.progress.total === 0 &&
    job.progress.total > 0
  );
}
