import { isUnfilled } from './cells';
import type { Dataset } from './records';

/** How long a dataset is watched after something was asked for, and after each thing that came. */
const PATIENCE_MS = 180_000;

interface Followed {
  /** Columns whose empty cells may still be filled. */
  columns: ReadonlySet<string>;
}

/**
 * Knows which datasets are still being added to, though the backend calls them completed: those for
 * which the user has asked for more rows or for a column, and those that grow by the agent's work.
 */
export class Follower {
  private readonly followed = new Map<string, Followed>();
  private readonly last = new Map<string, Dataset>();
  private readonly timers = new Map<string, ReturnType<typeof setTimeout>>();
  private readonly listeners = new Set<() => void>();

  /** Something was asked for: more rows, or a column. */
  follow(datasetId: string, columnId?: string): void {
    const columns = new Set(this.followed.get(datasetId)?.columns);
    if (columnId) columns.add(columnId);
    this.followed.set(datasetId, { columns });
    this.waitOn(datasetId);
    this.tell();
  }

  /** What is followed of a dataset; the same object for as long as nothing changes. */
  get(datasetId: string): Followed | undefined {
    return this.followed.get(datasetId);
  }

  /** Takes note of each load of a dataset. */
  loaded(datasetId: string, dataset: Dataset): void {
    const before = this.last.get(datasetId);
    this.last.set(datasetId, dataset);
    const followed = this.followed.get(datasetId);
    if (!followed) {
      // One that is being generated is loaded again anyway.
      if (before?.table.status === 'completed') this.followOthers(datasetId, before, dataset);
      return;
    }
    if (before && countFilled(dataset) > countFilled(before)) this.waitOn(datasetId);
    const columns = [...followed.columns].filter((id) => isPending(dataset, id));
    if (columns.length === followed.columns.size) return;
    this.followed.set(datasetId, { columns: new Set(columns) });
    this.tell();
  }

  /** What the agent has begun to add goes on arriving. */
  private followOthers(datasetId: string, before: Dataset, now: Dataset): void {
    const known = new Set(before.columns.map(({ id }) => id));
    const added = now.columns.filter(({ id }) => !known.has(id) && isPending(now, id));
    for (const { id } of added) this.follow(datasetId, id);
    if (added.length === 0 && countFilled(now) > countFilled(before)) this.follow(datasetId);
  }

  readonly subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  };

  private waitOn(datasetId: string): void {
    clearTimeout(this.timers.get(datasetId));
    const giveUp = () => {
      this.followed.delete(datasetId);
      this.tell();
    };
    this.timers.set(datasetId, setTimeout(giveUp, PATIENCE_MS));
  }

  private tell(): void {
    for (const listener of this.listeners) listener();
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
