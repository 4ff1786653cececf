import { Observable } from '../../app/observable';
import { isUnfilled } from './cells';
import type { Dataset } from './records';

/** How long a dataset is watched after something was asked for, and after each thing that came. */
const PATIENCE_MS = 180_000;

/** Columns whose empty cells may still be filled: none where only rows are awaited. */
type Pending = ReadonlySet<string>;

/**
 * Knows which datasets are still being added to, though the backend calls them completed: those for
 * which the user has asked for more rows or for a column, and those that grow by the agent's work.
 */
export class Follower {
  /** What is followed of each dataset; the same set for as long as nothing changes there. */
  readonly followed = new Observable<ReadonlyMap<string, Pending | undefined>>(new Map());
  private readonly last = new Map<string, Dataset>();
  private readonly timers = new Map<string, ReturnType<typeof setTimeout>>();

  /** Something was asked for: more rows, or a column. */
  follow(datasetId: string, columnId?: string): void {
    const columns = new Set(this.followed.value.get(datasetId));
    if (columnId) columns.add(columnId);
    this.set(datasetId, columns);
    this.waitOn(datasetId);
  }

  /** Takes note of each load of a dataset. */
  loaded(datasetId: string, dataset: Dataset): void {
    const before = this.last.get(datasetId);
    this.last.set(datasetId, dataset);
    const followed = this.followed.value.get(datasetId);
    if (!followed) {
      // One that is being generated is loaded again anyway.
      if (before?.table.status === 'completed') this.followOthers(datasetId, before, dataset);
      return;
    }
    if (before && countFilled(dataset) > countFilled(before)) this.waitOn(datasetId);
    const columns = [...followed].filter((id) => isPending(dataset, id));
    if (columns.length < followed.size) this.set(datasetId, new Set(columns));
  }

  /** What the agent has begun to add goes on arriving. */
  private followOthers(datasetId: string, before: Dataset, now: Dataset): void {
    const known = new Set(before.columns.map(({ id }) => id));
    const added = now.columns.filter(({ id }) => !known.has(id) && isPending(now, id));
    for (const { id } of added) this.follow(datasetId, id);
    if (added.length === 0 && countFilled(now) > countFilled(before)) this.follow(datasetId);
  }

  private waitOn(datasetId: string): void {
    clearTimeout(this.timers.get(datasetId));
    const giveUp = () => this.set(datasetId, undefined);
    this.timers.set(datasetId, setTimeout(giveUp, PATIENCE_MS));
  }

  private set(datasetId: string, pending: Pending | undefined): void {
    this.followed.set(new Map(this.followed.value).set(datasetId, pending));
  }
}

function countFilled({ rows }: Dataset): number {
  return rows.reduce(
    (count, { cells }) =>
      count + 1 + Object.values(cells).filter((value) => !isUnfilled(value)).length,
    0,
  );
}

/** A column that isn't there yet is on its way. */
function isPending({ columns, rows }: Dataset, columnId: string): boolean {
  return (
    !columns.some(({ id }) => id === columnId) ||
    rows.some(({ cells }) => isUnfilled(cells[columnId]))
  );
}
