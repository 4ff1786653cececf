/*
 * Polls a dataset's status in the backend and turns each answer into a progress report for the
 * page. The constructor sends a first report before polling starts, so the page hears of the
 * search at once. When a status means the end, polling stops, then the last report goes out, then
 * the rows are fetched and handed to the agent as a message.
 */
import type { JobEnd, LeadProgressPayload } from '../../../bridge/agent';
import { extractRowList, type Job, type JobDeps, numberOr0, rowsPath } from './job';
import { endOf } from './job-end';
import { Poll } from './poll';
import { leadResults, newestOf } from './results';

const LEAD_POLL_MS = 2_000;
/** One look more at the beginning: people want to see soon that something is found. */
const EXTRA_POLL_AFTER_MS = 3_000;
/**
 * At one look in 2 seconds, 300 looks make about ten minutes.
 */
const MAX_LEAD_POLLS = 300;

/** Follows a search for leads until it is over, and has the agent present what was found. */
export class LeadSearch implements Job {
  readonly poll: Poll;
  private latest: LeadProgressPayload;

  constructor(
    readonly tableId: string,
    readonly conversationId: string,
    /** Whether the dataset had rows before, which the agent knows. */
    private readonly isForMore: boolean,
    private readonly deps: JobDeps,
  ) {
    const nothing = { found: 0, analyzed: 0, completion: 0 };
    this.latest = { tableId, ...nothing, status: 'generating', sessionKey: conversationId };
    this.report({});
    this.poll = new Poll(
      {
        everyMs: LEAD_POLL_MS,
        maxLooks: MAX_LEAD_POLLS,
        look: () => this.look(),
        onLimit: () => {
          this.report({ status: 'error_timeout', ended: 'limit' });
          void this.tellResults();
        },
        onGone: () => this.end('failed'),
      },
      EXTRA_POLL_AFTER_MS,
    );
  }

  /**
   * Sends no results to the agent. The last counts stay in the report, because `report` merges the
   * news into `latest`.
   */
  end(how: JobEnd): void {
    this.poll.stop();
    this.report({ status: how, ended: how });
  }

  private async look(): Promise<void> {
    const answer = await this.deps.read(`/lead-tables-v2/${this.tableId}/get-dataset-status`);
    // The job may have been ended while the answer was on its way; a report now would come after
    // its last word.
    if (this.poll.isStopped) return;
    const { found, analyzed, completion, status } = (answer ?? {}) as Record<string, unknown>;
    // An answer without a status counts as still generating. 'completed_no_results' ends as
    // 'finished', since `endOf` looks at the beginning of the word.
    const word = typeof status === 'string' ? status : 'generating';
    const ended = endOf(word);
    if (ended) this.poll.stop();
    this.report({
      found: numberOr0(found),
      analyzed: numberOr0(analyzed),
      completion: numberOr0(completion),
      status: word,
      ended,
    });
    if (ended) await this.tellResults();
  }

  private report(news: Partial<LeadProgressPayload>): void {
    this.latest = { ...this.latest, ...news };
    this.deps.send('lead-progress', this.latest);
  }

  private async tellResults(): Promise<void> {
    const { tableId, deps, latest } = this;
    // With nothing found no rows are read, and a failed read still leads to a message, only
    // without rows.
    const rows =
      latest.found > 0
        ? await deps.read(rowsPath(tableId)).then(extractRowList, (error) => {
            console.warn('[LeadProgress] Failed to fetch leads for LLM message:', error);
            return [];
          })
        : [];
    deps.tellAgent(
      this,
      leadResults(latest, this.isForMore ? newestOf(rows) : rows, deps.datasetLink(tableId)),
    );
  }
}
