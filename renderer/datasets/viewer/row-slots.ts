/**
 * Gives each row that is drawn an element for as long as it is drawn. The elements of rows that left
 * go to those that came: to fill one anew costs far less than to make it.
 */
export class RowSlots {
  private slots = new Map<number, number>();
  private made = 0;

  assign(indexes: readonly number[]): ReadonlyMap<number, number> {
    const next = new Map<number, number>();
    const free = new Set(this.slots.values());
    for (const index of indexes) {
      const slot = this.slots.get(index);
      if (slot === undefined) continue;
      next.set(index, slot);
      free.delete(slot);
    }
    const unused = [...free];
    for (const index of indexes) {
      if (!next.has(index)) next.set(index, unused.pop() ?? this.made++);
    }
    this.slots = next;
    return next;
  }
}
