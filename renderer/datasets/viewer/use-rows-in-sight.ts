import { defaultRangeExtractor, useVirtualizer } from '@tanstack/react-virtual';
import { type FocusEvent, type RefObject, useCallback, useEffect, useRef, useState } from 'react';
import { RowSlots } from './row-slots';

export const ROW_HEIGHT = 36;
const OVERSCAN = 12;

/**
 * Which rows to draw. One of them can be reached with the Tab key, and the arrows lead on from
 * there; it stays drawn when it is scrolled away, since the focus would be lost with it.
 */
export function useRowsInSight(
  scroller: RefObject<HTMLDivElement | null>,
  rowCount: number,
  skeletonCount: number,
) {
  const [active, setActive] = useState(0);
  const tabStop = Math.min(active, rowCount - 1);
  const toFocus = useRef<number | null>(null);
  const virtualizer = useVirtualizer({
    count: rowCount + Math.max(0, skeletonCount),
    getScrollElement: () => scroller.current,
    estimateSize: () => ROW_HEIGHT,
    overscan: OVERSCAN,
    // The head covers the first pixels.
    scrollPaddingStart: ROW_HEIGHT,
    rangeExtractor: useCallback(
      (range: Parameters<typeof defaultRangeExtractor>[0]) => {
        const indexes = defaultRangeExtractor(range);
        return tabStop < 0 || indexes.includes(tabStop) ? indexes : [...indexes, tabStop];
      },
      [tabStop],
    ),
  });

  const focus = (index: number) => {
    const next = Math.max(0, Math.min(rowCount - 1, index));
    toFocus.current = next;
    setActive(next);
    virtualizer.scrollToIndex(next);
  };
  useEffect(() => {
    if (toFocus.current === null) return;
    const row = scroller.current?.querySelector<HTMLElement>(`[data-index="${toFocus.current}"]`);
    row?.focus({ preventScroll: true });
    toFocus.current = null;
  });

  const indexes = virtualizer.getVirtualItems().map(({ index }) => index);
  const [rowSlots] = useState(() => new RowSlots());
  const slots = rowSlots.assign(indexes);
  return {
    order: indexes.toSorted((a, b) => a - b).map((index) => slots.get(index)!),
    // Elements never have to change places.
    items: indexes
      .map((index) => ({ index, slot: slots.get(index)!, isTabStop: index === tabStop }))
      .sort((a, b) => a.slot - b.slot),
    height: virtualizer.getTotalSize(),
    focus,
    onFocus: (event: FocusEvent) => setActive(indexOf(event)),
  };
}

/** The row in which something happened. */
export const indexOf = ({ target }: { target: EventTarget }) =>
  Number((target as Element).closest('tr')?.dataset.index);
