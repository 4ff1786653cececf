import type { EnrichProgressPayload, JobEnd, ToolCallEvent } from '../../../bridge/agent';
import type { Done } from '../../../bridge/results';
import { makeRoom } from '../make-room';
import { readToolCall, searchLinkedIn } from './detect-jobs';
import { DueResults } from './due-results';
import { Enrichment } from './enrichment';
import type { Job, JobDeps } from './job';
import { LeadSearch } from './lead-search';
import type { ProgressSignal } from './progress-signals';
import { ToldProgress } from './told-progress';

/** How long after the start of a search a link to a dataset is taken for its result. */
const LEAD_GEN_FALLBACK_WINDOW_MS = 120_000;

export interface LongJobsDeps extends Omit<JobDeps, 'tellAgent'> {
  /** Says something to the agent in a conversation, as the run of the given id. */
  tell(conversationId: string, message: string, runId: string): Promise<Done>;
  generateRunId(): string;
}

/**
 * The long jobs that the agent has started in each conversation. They are recognised in its tool calls
 * and texts, followed in the backend, and the page gets a last word on each.
 */
export class LongJobs {
  /**
   * By conversation and what is worked on: two that ask for the same both hear how it ends. Those that are
   * over stay, so that nothing that still speaks of them begins them again.
   */
  private readonly jobs = new Map<string, Job>();
  private readonly searchesBegun = new Map<string, number>();
  private readonly told: ToldProgress;
  private readonly results: DueResults;
  private readonly deps: JobDeps;

  constructor(deps: LongJobsDeps) {
    this.told = new ToldProgress(deps.send);
    this.results = new DueResults(deps.tell, deps.generateRunId);
    this.deps = {
      ...deps,
      tellAgent: (job, message) => {
        // It may have been stopped while its rows were fetched.
        if ([...this.jobs.values()].includes(job)) this.results.add(job.conversationId, message);
      },
    };
  }

  isAtWork(conversationId: string): boolean {
    return this.running(conversationId).length > 0;
  }

  noteToolCall(conversationId: string, call: Pick<ToolCallEvent, 'input' | 'output'>): void {
    const sign = readToolCall(call);
    // Where no row is left to look up, the agent knows it from the answer.
    if (sign?.kind === 'enrichment' && sign.queued !== 0) {
      // More rows for a column are a new enrichment.
      this.jobs.get(`${conversationId} ${columnKey(sign)}`)?.poll.stop();
      this.beginEnrichment(conversationId, sign, sign.queued);
    }
    if (sign?.kind === 'search-check') this.search(conversationId, sign.tableId);
    if (sign?.kind !== 'search') return;
    makeRoom(this.searchesBegun);
    this.searchesBegun.set(conversationId, Date.now());
    if (!sign.isAnswered) this.announceSearch(conversationId);
    else if (!sign.tableId) this.told.end('failed', conversationId, 'lead-progress');
    else {
      // More results for a dataset are a new search, which the page tells by the end of the last one.
      const last = this.jobs.get(`${conversationId} ${sign.tableId}`);
      if (last && !last.poll.isStopped) last.end('stopped');
      this.beginSearch(conversationId, sign.tableId, sign.isForMore);
    }
  }

  /** Some searches show only in what the agent says: it links to their dataset. */
  noteText(conversationId: string, text: string): void {
    const begun = this.searchesBegun.get(conversationId);
    if (!begun || Date.now() - begun > LEAD_GEN_FALLBACK_WINDOW_MS) return;
    if (this.isAtWork(conversationId)) return;
    const tableId = searchLinkedIn(text);
    if (tableId) this.search(conversationId, tableId);
  }

  /** Takes the progress that the agent's text reports, and brings to the page what is news there. */
  noteSignal(signal: ProgressSignal): void {
    const { channel, payload } = signal;
    const { sessionKey: conversationId, ended } = payload;
    if (channel === 'linkedin-progress' || channel === 'campaigns-progress') {
      this.told.note(signal);
      return;
    }
    const { tableId } = payload;
    const isSearch = channel === 'lead-progress';
    const followed = this.running(conversationId).filter(
      (job) => job instanceof LeadSearch === isSearch && (!tableId || job.tableId === tableId),
    );
    // While a job is followed, the backend's word is newer than the agent's.
    if (followed.length > 0 && !ended) return;
    // The agent knows the outcome already, so it isn't told again.
    for (const job of followed) job.poll.stop();
    if (ended || !tableId) this.told.note(signal);
    else if (isSearch) this.search(conversationId, tableId);
    else this.enrich(conversationId, payload);
  }

  /** Nothing more is heard of what only a conversation's run told, or any run. */
  noteRunEnd(conversationId?: string, how: JobEnd = 'disconnected'): void {
    this.told.end(how, conversationId);
  }

  /** The agent can hear what has ended meanwhile: the backend works on without it. */
  noteConnected(): void {
    this.results.noteConnected();
  }

  /** Ends the following of a conversation's jobs, or of all. */
  stop(how: JobEnd, conversationId?: string): void {
    this.told.end(how, conversationId);
    this.results.drop(conversationId);
    // What the agent still says of a search would begin it again.
    if (conversationId) this.searchesBegun.delete(conversationId);
    else this.searchesBegun.clear();
    for (const [key, job] of this.jobs) {
      if (conversationId && job.conversationId !== conversationId) continue;
      // When the agent looks at it again, it is followed again.
      this.jobs.delete(key);
      if (!job.poll.isStopped) job.end(how);
    }
  }

  private running(conversationId: string): Job[] {
    const jobs = [...this.jobs.values()];
    return jobs.filter((job) => job.conversationId === conversationId && !job.poll.isStopped);
  }

  /** Whether any conversation has asked for it. */
  private isKnown(work: string): boolean {
    return [...this.jobs.keys()].some((key) => key.endsWith(` ${work}`));
  }

  private announceSearch(conversationId: string): void {
    const nothing = { tableId: '', found: 0, analyzed: 0, completion: 0 };
    const payload = { ...nothing, status: 'generating', sessionKey: conversationId };
    this.told.note({ channel: 'lead-progress', payload });
  }

  private search(conversationId: string, tableId: string): void {
    if (!this.isKnown(tableId)) this.beginSearch(conversationId, tableId);
  }

  private beginSearch(conversationId: string, tableId: string, isForMore = false): void {
    const key = `${conversationId} ${tableId}`;
    this.jobs.delete(key);
    this.told.drop(conversationId, 'lead-progress');
    makeRoom(this.jobs);
    this.jobs.set(key, new LeadSearch(tableId, conversationId, isForMore, this.deps));
  }

  private enrich(conversationId: string, column: EnrichProgressPayload): void {
    const queued = column.total || undefined;
    if (!this.isKnown(columnKey(column))) this.beginEnrichment(conversationId, column, queued);
  }

  private beginEnrichment(conversationId: string, column: Column, queued?: number): void {
    const { tableId, columnName } = column;
    const key = `${conversationId} ${columnKey(column)}`;
    this.jobs.delete(key);
    makeRoom(this.jobs);
    this.jobs.set(key, new Enrichment(tableId, columnName, conversationId, queued, this.deps));
  }
}

type Column = Pick<EnrichProgressPayload, 'tableId' | 'columnName'>;
const columnKey = ({ tableId, columnName }: Column) => `${tableId} ${columnName}`;
