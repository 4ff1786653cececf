import type { EnrichProgressPayload, JobEnd } from '../../../bridge/agent';
import { AskedRows, type CellState } from './asked-rows';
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
  /** How many rows were filled at the last look, asked for or not. */
  private filled: number | undefined;
  private looksWithoutNews = 0;
  private rows: AskedRows | undefined;
  /** Where the rows stand that are looked up. The others are none of its progress. */
  private asked: ReadonlySet<number> | undefined;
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
    const allCells = all.map(cellsOf);
    const columnName = this.rows ? this.columnName : findColumn(allCells, this.columnName);
    const states = allCells.map((row) => stateOf(row, columnName));
    const filled = countFilled(states);
    this.looksWithoutNews = filled === this.filled ? this.looksWithoutNews + 1 : 0;
    this.filled = filled;
    this.isLoading = states.includes('loading');
    const isOver = !this.isLoading && this.looksWithoutNews >= STALLED_AFTER;
    this.rows ??= new AskedRows(this.queued);
    this.asked = this.rows.among(states, isOver);

    const total = this.asked.size;
    const enriched = countFilled([...this.asked].map((at) => states[at]));
    const isStalled = isOver && enriched > 0;
    const status = enriched === total ? 'completed' : isStalled ? 'stalled' : 'enriching';
    const ended = status === 'completed' ? 'finished' : isStalled ? 'stalled' : undefined;
    if (ended) this.poll.stop();
    const completion = Math.round((enriched / total) * 100);
    this.report({ columnName, enriched, total, completion, status, ended });
    if (ended) this.tellResults(this.askedOf(all));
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

function stateOf(row: Cells, column: string): CellState {
  if (row[`${column}${LOADING}`] === true) return 'loading';
  return column in row ? 'filled' : 'empty';
}

const countFilled = (states: readonly (CellState | undefined)[]) =>
  states.filter((state) => state === 'filled').length;

/** The column as the backend names it: the given one if a row knows it, else the one being filled. */
function findColumn(rows: Cells[], given: string): string {
  if (rows.some((row) => given in row || `${given}${LOADING}` in row)) return given;
  for (const row of rows) {
    const flag = Object.keys(row).find((key) => key.endsWith(LOADING) && row[key] === true);
    if (flag) return flag.slice(0, -LOADING.length);
  }
  return given;
}
