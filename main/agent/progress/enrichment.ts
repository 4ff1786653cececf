import type { EnrichProgressPayload, JobEnd } from '../../../bridge/agent';
import { extractRowList, type Job, type JobDeps, rowsPath } from './job';
import { Poll } from './poll';
import { enrichmentResults } from './results';

const ENRICH_POLL_MS = 5_000;
const MAX_ENRICH_POLLS = 60;
/** Looks in a row that find nothing new after which nothing new is expected. */
const STALLED_AFTER = 2;
const LOADING = '_is_loading';

/** Follows the filling of a column until it is over, and has the agent present the rows. */
export class Enrichment implements Job {
  readonly poll: Poll;
  private latest: EnrichProgressPayload;
  private looksWithoutNews = 0;
  /** Where the rows stand that are looked up. The others are none of its progress. */
  private asked: Set<number> | undefined;
  /** Whether the backend says that it is still at some of the rows. */
  private isLoading = false;

  constructor(
    readonly tableId: string,
    columnName: string,
    readonly conversationId: string,
    /** How many rows are looked up, where that is known. */
    private readonly queued: number | undefined,
    private readonly deps: JobDeps,
  ) {
    const nothing = { enriched: 0, total: 0, completion: 0 };
    this.latest = {
      tableId,
      columnName,
      ...nothing,
      status: 'enriching',
      sessionKey: conversationId,
    };
    this.report({});
    this.poll = new Poll(
      {
        everyMs: ENRICH_POLL_MS,
        maxLooks: MAX_ENRICH_POLLS,
        look: () => this.look(),
        onLimit: () => void this.giveUp(),
        onGone: () => this.end('failed'),
      },
      0,
    );
  }

  get columnName(): string {
    return this.latest.columnName;
  }

  end(how: JobEnd): void {
    this.poll.stop();
    this.report({ status: how, ended: how });
  }

  private async look(): Promise<void> {
    const all = extractRowList(await this.deps.read(rowsPath(this.tableId)));
    if (this.poll.isStopped || all.length === 0) return;
    let { columnName } = this;
    if (!this.asked) {
      const allCells = all.map(cellsOf);
      columnName = findColumn(allCells, columnName);
      this.asked = findAsked(allCells, columnName, this.queued);
    }
    const rows = this.askedOf(all);
    const cells = rows.map(cellsOf);

    const total = rows.length;
    const enriched = cells.filter((row) => isFilled(row, columnName)).length;
    const isNews = enriched !== this.latest.enriched || this.latest.total === 0;
    this.looksWithoutNews = isNews ? 0 : this.looksWithoutNews + 1;
    this.isLoading = cells.some((row) => row[`${columnName}${LOADING}`] === true);
    const isStalled = !this.isLoading && enriched > 0 && this.looksWithoutNews >= STALLED_AFTER;
    const status = enriched === total ? 'completed' : isStalled ? 'stalled' : 'enriching';
    const ended = status === 'completed' ? 'finished' : isStalled ? 'stalled' : undefined;
    if (ended) this.poll.stop();
    const completion = Math.round((enriched / total) * 100);
    this.report({ columnName, enriched, total, completion, status, ended });
    if (ended) this.tellResults(rows);
  }

  private async giveUp(): Promise<void> {
    this.report({ status: 'stalled', ended: this.isLoading ? 'limit' : 'stalled' });
    const all = await this.deps.read(rowsPath(this.tableId)).then(extractRowList, () => []);
    const rows = this.askedOf(all);
    this.latest.total = rows.length;
    this.tellResults(rows);
  }

  private askedOf(rows: unknown[]): unknown[] {
    return this.asked ? rows.filter((_row, at) => this.asked?.has(at)) : rows;
  }

  private report(news: Partial<EnrichProgressPayload>): void {
    this.latest = { ...this.latest, ...news };
    this.deps.send('enrich-progress', this.latest);
  }

  private tellResults(rows: unknown[]): void {
    const { tableId, deps } = this;
    deps.tellAgent(this, enrichmentResults(this.latest, rows, deps.datasetLink(tableId)));
  }
}

type Cells = Record<string, unknown>;

function cellsOf(row: unknown): Cells {
  const { data, cells } = (row ?? {}) as { data?: Cells; cells?: Cells };
  return data ?? cells ?? {};
}

function isFilled(row: Cells, column: string): boolean {
  return column in row && row[`${column}${LOADING}`] !== true;
}

/**
 * Where the rows stand that are looked up. Some may be done already; what was filled earlier mostly
 * stands above them.
 */
function findAsked(rows: Cells[], column: string, queued = Infinity): Set<number> {
  const loading: number[] = [];
  const filled: number[] = [];
  const empty: number[] = [];
  for (const [at, row] of rows.entries()) {
    if (row[`${column}${LOADING}`] === true) loading.push(at);
    else (column in row ? filled : empty).push(at);
  }
  const count = Math.max(queued, loading.length);
  return new Set([...loading, ...filled.reverse(), ...empty].slice(0, count));
}

/** The column as the backend names it: the given one if a row knows it, else the one being filled. */
function findColumn(rows: Cells[], given: string): string {
  if (rows.some((row) => given in row || `${given}${LOADING}` in row)) return given;
  for (const row of rows) {
    const flag = Object.keys(row).find((key) => key.endsWith(LOADING) && row[key] === true);
    if (flag) return flag.slice(0, -LOADING.length);
  }
  return given;
}
