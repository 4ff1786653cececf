export type CellState = 'loading' | 'filled' | 'empty';

/**
 * Finds out which rows of a column are looked up, of which only the number is told. A backend may mark
 * them all at once, or each when its turn comes.
 */
export class AskedRows {
  /** Those that were seen at work, or filled since the first look. */
  private readonly seen = new Set<number>();
  private filledBefore: ReadonlySet<number> | undefined;
  private haveTurns = false;

  constructor(private readonly count = Infinity) {}

  /** Where they stand. `isOver` when nothing moves any more. */
  among(cells: readonly CellState[], isOver: boolean): Set<number> {
    const having = (state: CellState) =>
      cells.flatMap((cell, at) => (cell === state && !this.seen.has(at) ? [at] : []));
    const isFirst = !this.filledBefore;
    // What was filled earlier mostly stands above what has been filled since the beginning.
    this.filledBefore ??= new Set(having('filled').reverse());
    const before = this.filledBefore;
    const begun = [...having('loading'), ...having('filled').filter((at) => !before.has(at))];
    const room = isFirst ? Infinity : Math.max(0, this.count - this.seen.size);
    for (const at of begun.slice(0, room)) this.seen.add(at);
    this.haveTurns ||= !isFirst && begun.length > 0;

    // An empty row may have its turn yet. Where none ever had, the rest was filled before the first look.
    const rest =
      isOver && !this.haveTurns ? [...before, ...having('empty')] : [...having('empty'), ...before];
    return new Set([...this.seen, ...rest].slice(0, Math.max(this.count, this.seen.size)));
  }
}
