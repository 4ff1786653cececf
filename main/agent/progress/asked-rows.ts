export type CellState = 'loading' | 'filled' | 'empty';

/**
 * Finds out which rows of a column are looked up, of which only the number is told. A backend may mark
 * them all at once, or each when its turn comes.
 */
export class AskedRows {
  /** Those that were seen at work, or filled since the first look. */
  private readonly begun = new Set<number>();
  private begunAtFirst = 0;
  /** Those filled at the first look, the last first: what was filled long ago mostly stands above. */
  private filledBefore: readonly number[] | undefined;

  constructor(private readonly count = Infinity) {}

  /** Where they stand. `isOver` when nothing moves any more. */
  among(cells: readonly CellState[], isOver: boolean): Set<number> {
    const having = (state: CellState) => cells.flatMap((cell, at) => (cell === state ? [at] : []));
    const isFirst = !this.filledBefore;
    this.filledBefore ??= having('filled').reverse();
    const before = new Set(this.filledBefore);
    for (const at of [...having('loading'), ...having('filled').filter((at) => !before.has(at))])
      this.begun.add(at);
    if (isFirst) this.begunAtFirst = this.begun.size;

    // An empty row may have its turn yet. Where none ever had, the rest was filled before the first look.
    const haveTurns = this.begun.size > this.begunAtFirst;
    const rest =
      isOver && !haveTurns ? [...before, ...having('empty')] : [...having('empty'), ...before];
    const likely = [...new Set([...this.begun, ...rest])];
    return new Set(likely.slice(0, Math.max(this.count, this.begunAtFirst)));
  }
}
