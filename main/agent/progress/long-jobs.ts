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
  tell(sessionKey: string, message: string, runId: string): Promise<Done>;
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
        if ([...this.jobs.values()].includes(job)) this.results.add(job.sessionKey, message);
      },
    };
  }

  isAtWork(sessionKey: string): boolean {
    return this.running(sessionKey).length > 0;
  }

  noteToolCall(sessionKey: string, call: Pick<ToolCallEvent, 'input' | 'output'>): void {
    const sign = readToolCall(call);
    if (sign?.kind === 'enrichment') {
      const key = `${sessionKey} ${columnKey(sign)}`;
      if (this.jobs.get(key)?.poll.isStopped) this.jobs.delete(key);
      if (!this.jobs.has(key)) this.beginEnrichment(sessionKey, sign);
    }
    if (sign?.kind === 'search-check') this.search(sessionKey, sign.tableId);
    if (sign?.kind !== 'search') return;
    makeRoom(this.searchesBegun);
    this.searchesBegun.set(sessionKey, Date.now());
    if (!sign.isAnswered) this.announceSearch(sessionKey);
    else if (!sign.tableId) this.told.end('failed', sessionKey, 'lead-progress');
    else {
      // More results for a dataset are a new search.
      this.jobs.get(`${sessionKey} ${sign.tableId}`)?.poll.stop();
      this.beginSearch(sessionKey, sign.tableId);
    }
  }

  /** Some searches show only in what the agent says: it links to their dataset. */
  noteText(sessionKey: string, text: string): void {
    const begun = this.searchesBegun.get(sessionKey);
    if (!begun || Date.now() - begun > LEAD_GEN_FALLBACK_WINDOW_MS) return;
    if (this.isAtWork(sessionKey)) return;
    const tableId = searchLinkedIn(text);
    if (tableId) this.search(sessionKey, tableId);
  }

  /** Takes the progress that the agent's text reports, and brings to the page what is news there. */
  noteSignal(signal: ProgressSignal): void {
    const { channel, payload } = signal;
    const { sessionKey, ended } = payload;
    if (channel === 'linkedin-progress' || channel === 'campaigns-progress') {
      this.told.note(signal);
      return;
    }
    const { tableId } = payload;
    const isSearch = channel === 'lead-progress';
    const followed = this.running(sessionKey).filter(
      (job) => job instanceof LeadSearch === isSearch && (!tableId || job.tableId === tableId),
    );
    // While a job is followed, the backend's word is newer than the agent's.
    if (followed.length > 0 && !ended) return;
    // The agent knows the outcome already, so it isn't told again.
    for (const job of followed) job.poll.stop();
    if (ended || !tableId) this.told.note(signal);
    else if (isSearch) this.search(sessionKey, tableId);
    else this.enrich(sessionKey, payload);
  }

  /** Nothing more is heard of what only a conversation's run told, or any run. */
  noteRunEnd(sessionKey?: string): void {
    this.told.end('disconnected', sessionKey);
  }

  /** The agent can hear what has ended meanwhile: the backend works on without it. */
  noteConnected(): void {
    this.results.noteConnected();
  }

  /** Ends the following of a conversation's jobs, or of all. */
  stop(how: JobEnd, sessionKey?: string): void {
    this.told.end(how, sessionKey);
    this.results.drop(sessionKey);
    for (const [key, job] of this.jobs) {
      if (sessionKey && job.sessionKey !== sessionKey) continue;
      // When the agent looks at it again, it is followed again.
      this.jobs.delete(key);
      if (!job.poll.isStopped) job.end(how);
    }
  }

  private running(sessionKey: string): Job[] {
    const jobs = [...this.jobs.values()];
    return jobs.filter((job) => job.sessionKey === sessionKey && !job.poll.isStopped);
  }

  /** Whether any conversation has asked for it. */
  private isKnown(work: string): boolean {
    return [...this.jobs.keys()].some((key) => key.endsWith(` ${work}`));
  }

  private announceSearch(sessionKey: string): void {
    const nothing = { tableId: '', found: 0, analyzed: 0, completion: 0 };
    const payload = { ...nothing, status: 'generating', sessionKey };
    this.told.note({ channel: 'lead-progress', payload });
  }

  private search(sessionKey: string, tableId: string): void {
    if (!this.isKnown(tableId)) this.beginSearch(sessionKey, tableId);
  }

  private beginSearch(sessionKey: string, tableId: string): void {
    const key = `${sessionKey} ${tableId}`;
    this.jobs.delete(key);
    this.told.drop(sessionKey, 'lead-progress');
    makeRoom(this.jobs);
    this.jobs.set(key, new LeadSearch(tableId, sessionKey, this.deps));
  }

  private enrich(sessionKey: string, column: Column): void {
    if (!this.isKnown(columnKey(column))) this.beginEnrichment(sessionKey, column);
  }

  private beginEnrichment(sessionKey: string, column: Column): void {
    const key = `${sessionKey} ${columnKey(column)}`;
    makeRoom(this.jobs);
    this.jobs.set(key, new Enrichment(column.tableId, column.columnName, sessionKey, this.deps));
  }
}

type Column = Pick<EnrichProgressPayload, 'tableId' | 'columnName'>;
const columnKey = ({ tableId, columnName }: Column) => `${tableId} ${columnName}`;
