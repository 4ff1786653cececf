import { ChevronDown } from 'lucide-react';
import {
  type CSSProperties,
  type KeyboardEvent,
  type MouseEvent,
  memo,
  type RefObject,
  useEffect,
  useId,
  useMemo,
  useRef,
  useState,
} from 'react';
import { ScrollTable } from '../../ui';
import type { Dataset, DatasetColumn, DatasetRow } from '../data/records';
import { Row, SkeletonRow } from './row';
import styles from './table.module.css';
import { indexOf, useRowsInSight } from './use-rows-in-sight';

interface Props {
  dataset: Dataset;
  /** Those of the dataset's rows that are shown. */
  rows: DatasetRow[];
  onRowClick: (row: DatasetRow) => void;
  /** The row that is shown beside the table. */
  openRowId?: string;
  /** How many rows to hint at below the others. */
  skeletonRowCount?: number;
  /** Columns whose empty cells may still be filled. */
  pendingColumns?: ReadonlySet<string>;
}

/** The rows of a dataset. Only those in sight are drawn, however many there are. */
export const DatasetTable = memo(function DatasetTable({
  dataset,
  rows,
  onRowClick,
  openRowId,
  skeletonRowCount = 0,
  pendingColumns,
}: Props) {
  const { columns, connections } = dataset;
  const [isWarmFirst, setIsWarmFirst] = useState(false);
  const shown = useMemo(
    () => (isWarmFirst ? warmFirst(rows, connections) : rows),
    [rows, connections, isWarmFirst],
  );
  const scroller = useRef<HTMLDivElement>(null);
  const id = useId();
  useNewColumnInSight(scroller, columns.length);
  const { items, order, height, focus, onFocus } = useRowsInSight(
    scroller,
    shown.length,
    skeletonRowCount,
  );

  const open = (index: number) => {
    const row = shown[index];
    if (row) onRowClick(row);
  };
  const onClick = (event: MouseEvent) => {
    if ((event.target as Element).closest('a, [data-warm]')) return;
    open(indexOf(event));
  };
  // Only then: a title for every cell would make scrolling twice as costly.
  const onPointerOver = (event: MouseEvent) => {
    const cell = (event.target as Element).closest('td');
    const column = cell && [columns[0], undefined, ...columns.slice(1)][cell.cellIndex];
    if (column) cell.title = hoverText(shown[indexOf(event)]?.cells[column.id]);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    // Links in the row have keys of their own.
    if (!(event.target instanceof HTMLTableRowElement)) return;
    const index = indexOf(event);
    if (event.key === 'Enter' || event.key === ' ') open(index);
    else if (event.key in STEPS) focus(index + STEPS[event.key]!);
    else return;
    event.preventDefault();
  };

  return (
    <ScrollTable label="Rows" className={styles.frame} scrollRef={scroller}>
      <thead style={gridOf(columns)}>
        <tr>
          {columns.slice(0, 1).map(heading)}
          <th data-warm>
            <button
              type="button"
              aria-label="Warm — sort connected leads to the top"
              aria-pressed={isWarmFirst}
              title={
                isWarmFirst
                  ? 'Click to clear warm-first sort'
                  : 'Click to sort connected leads to the top'
              }
              onClick={() => setIsWarmFirst(!isWarmFirst)}
            >
              Warm
              <ChevronDown aria-hidden />
            </button>
          </th>
          {columns.slice(1).map(heading)}
        </tr>
      </thead>
      <tbody
        // Their elements stand in any order: this is the one to read them in.
        aria-owns={order.map((slot) => `${id}${slot}`).join(' ')}
        style={{ ...gridOf(columns), height }}
        onClick={onClick}
        onKeyDown={onKeyDown}
        onFocus={onFocus}
        onPointerOver={onPointerOver}
      >
        {items.map(({ index, slot, isTabStop }) => {
          const row = shown[index];
          return row ? (
            <Row
              key={slot}
              id={`${id}${slot}`}
              row={row}
              index={index}
              isTabStop={isTabStop}
              isOpen={row.id === openRowId}
              columns={columns}
              known={connections[row.id]}
              pendingColumns={pendingColumns}
            />
          ) : (
            <SkeletonRow key={`skeleton ${index}`} index={index} columns={columns} />
          );
        })}
      </tbody>
    </ScrollTable>
  );
});

const STEPS: Record<string, number> = {
  ArrowDown: 1,
  ArrowUp: -1,
  PageDown: 10,
  PageUp: -10,
  Home: -Infinity,
  End: Infinity,
};

const heading = ({ id, name }: DatasetColumn) => (
  <th key={id} title={name}>
    {name}
  </th>
);

/** The columns share what room there is, and are never narrower than can be read. */
function gridOf({ length }: DatasetColumn[]) {
  const wide = 'minmax(160px, 1fr)';
  return {
    '--columns': `${length > 0 ? wide : ''} 88px ${length > 1 ? `repeat(${length - 1}, ${wide})` : ''}`,
    minWidth: length * 160 + 88,
  } as CSSProperties;
}

/** Whom the user knows comes first; apart from that the order stays. */
function warmFirst(rows: DatasetRow[], connections: Dataset['connections']): DatasetRow[] {
  const isWarm = ({ id }: DatasetRow) => Boolean(connections[id]?.length);
  return [...rows.filter(isWarm), ...rows.filter((row) => !isWarm(row))];
}

/** A column that was added stands at the end, where a narrow window wouldn't show it. */
function useNewColumnInSight(scroller: RefObject<HTMLDivElement | null>, count: number) {
  const before = useRef(count);
  useEffect(() => {
    if (count > before.current) scroller.current?.scrollTo({ left: scroller.current.scrollWidth });
    before.current = count;
  }, [count, scroller]);
}

/** The whole of what may be cut off. */
const hoverText = (value: unknown) => (typeof value === 'object' ? '' : String(value ?? ''));
