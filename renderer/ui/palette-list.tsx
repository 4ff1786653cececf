import {
  Fragment,
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  useEffect,
  useId,
  useState,
} from 'react';
import styles from './palette.module.css';

export interface PaletteRow {
  id: string;
  label: ReactNode;
  /** A quieter text after the label, or under it. */
  detail?: ReactNode;
  icon?: ReactNode;
  /** Among places to go to, the one that is open. */
  isCurrent?: boolean;
  /** Stands at the row's end: a badge, a key. */
  end?: ReactNode;
  /** The window with the rows stays when this one is chosen. */
  staysOpen?: boolean;
  /** `shiftKey` tells whether Shift was held. */
  onChoose: (how: { shiftKey: boolean }) => void;
}

export interface PaletteGroup {
  id: string;
  /** A heading over the rows. */
  label?: ReactNode;
  rows: readonly PaletteRow[];
}

type PaletteListState = ReturnType<typeof usePaletteList>;

interface Options {
  /** Whether the arrows lead from the last row to the first, and back. */
  wraps?: boolean;
  /** No row is marked until an arrow is pressed: Enter alone chooses nothing. */
  startsUnmarked?: boolean;
}

/**
 * Rows that are chosen from a field which keeps the focus: that field takes `fieldProps` and hands its
 * keys to `onKeyDown`, which tells whether it used one; `PaletteList` draws the rows. The mark begins on
 * the first row; once moved, it stays on its row when others arrive before that.
 */
export function usePaletteList(
  groups: readonly PaletteGroup[],
  onChosen?: () => void,
  { wraps = true, startsUnmarked = false }: Options = {},
) {
  const listId = useId();
  const [marked, setMarked] = useState<{ id: string; index: number }>();
  const rows = groups.flatMap((group) => group.rows);
  const active = marked || startsUnmarked ? placeOf(marked, rows) : Math.min(0, rows.length - 1);
  const mark = (index: number) => setMarked(rows[index] && { id: rows[index].id, index });

  const choose = (row: PaletteRow | undefined, { shiftKey }: { shiftKey: boolean }) => {
    if (!row) return;
    if (!row.staysOpen) onChosen?.();
    row.onChoose({ shiftKey });
  };
  const onKeyDown = (event: KeyboardEvent): boolean => {
    // While a word is being composed, its keys belong to the input method.
    if (event.nativeEvent.isComposing || rows.length === 0) return false;
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (step) mark(stepFrom(active, step, rows.length, wraps));
    else if (event.key === 'Enter' && rows[active]) choose(rows[active], event);
    else return false;
    event.preventDefault();
    return true;
  };
  return {
    listId,
    groups,
    activeRow: rows[active],
    choose,
    /** Points at a row, as the mouse does. */
    point: (row: PaletteRow) => mark(rows.indexOf(row)),
    /** Back to the start, for a new query. */
    restart: () => setMarked(undefined),
    onKeyDown,
    fieldProps: {
      role: 'combobox',
      'aria-expanded': rows.length > 0,
      'aria-controls': listId,
      'aria-autocomplete': 'list',
      'aria-activedescendant': rows[active] && `${listId}-${rows[active].id}`,
    } as const,
  };
}

/** Where the marked row is now; where it has gone, its place is the next best. */
function placeOf(marked: { id: string; index: number } | undefined, rows: readonly PaletteRow[]) {
  if (!marked) return -1;
  const index = rows.findIndex(({ id }) => id === marked.id);
  return index < 0 ? Math.min(marked.index, rows.length - 1) : index;
}

function stepFrom(active: number, step: number, count: number, wraps: boolean): number {
  if (active < 0) return 0;
  if (wraps) return (active + step + count) % count;
  return Math.max(0, Math.min(active + step, count - 1));
}

interface Props {
  label: string;
  list: PaletteListState;
  empty?: ReactNode;
  /** Stands under the rows, or alone. */
  after?: ReactNode;
  /** Details stand under their labels. */
  stacked?: boolean;
  className?: string;
}

export function PaletteList({ label, list, empty, after, stacked, className = '' }: Props) {
  const { listId, groups, activeRow } = list;
  const hasRows = groups.some(({ rows }) => rows.length > 0);
  const activeId = activeRow && `${listId}-${activeRow.id}`;
  useEffect(() => {
    if (activeId) document.getElementById(activeId)?.scrollIntoView({ block: 'nearest' });
  }, [activeId]);

  return (
    <div className={`${styles.list} ${className}`} data-stacked={stacked}>
      <div id={listId} role="listbox" aria-label={label}>
        {groups
          .filter((group) => group.rows.length > 0)
          .map((group) => (
            <Fragment key={group.id}>
              {group.label && <h3 role="presentation">{group.label}</h3>}
              {group.rows.map((row) => (
                <Row key={row.id} row={row} list={list} />
              ))}
            </Fragment>
          ))}
      </div>
      {!hasRows && empty && (
        <div className={styles.empty} role="status">
          {empty}
        </div>
      )}
      {after}
    </div>
  );
}

function Row({ row, list }: { row: PaletteRow; list: PaletteListState }) {
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the field has the focus and takes the keys
    <div
      id={`${list.listId}-${row.id}`}
      role="option"
      tabIndex={-1}
      aria-selected={row === list.activeRow}
      className={styles.row}
      data-current={row.isCurrent || undefined}
      onPointerMove={() => row !== list.activeRow && list.point(row)}
      // The field keeps the focus.
      onMouseDown={(event: MouseEvent) => event.preventDefault()}
      onClick={(event) => list.choose(row, event)}
    >
      {row.icon}
      <span className={styles.text}>
        <span>{row.label}</span>
        {row.detail && <small>{row.detail}</small>}
      </span>
      {row.end}
    </div>
  );
}
