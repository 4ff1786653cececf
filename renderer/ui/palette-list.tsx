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
  /** A quieter text after the label. */
  detail?: ReactNode;
  icon?: ReactNode;
  /** Stands at the row's end: a badge, a key. */
  end?: ReactNode;
  /** `shiftKey` tells whether Shift was held. */
  onChoose: (how: { shiftKey: boolean }) => void;
}

export interface PaletteGroup {
  id: string;
  /** A heading over the rows. */
  label?: string;
  rows: readonly PaletteRow[];
}

export type PaletteListState = ReturnType<typeof usePaletteList>;

/**
 * Rows that are chosen from a field which keeps the focus: that field takes `fieldProps` and hands its
 * keys to `onKeyDown`, which tells whether it used one; `PaletteList` draws the rows.
 */
export function usePaletteList(groups: readonly PaletteGroup[], onChosen?: () => void) {
  const listId = useId();
  const [wanted, setWanted] = useState(0);
  const rows = groups.flatMap((group) => group.rows);
  const active = Math.max(0, Math.min(wanted, rows.length - 1));

  const choose = (row: PaletteRow | undefined, { shiftKey }: { shiftKey: boolean }) => {
    if (!row) return;
    onChosen?.();
    row.onChoose({ shiftKey });
  };
  const onKeyDown = (event: KeyboardEvent): boolean => {
    // While a word is being composed, its keys belong to the input method.
    if (event.nativeEvent.isComposing || rows.length === 0) return false;
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (step) setWanted((active + step + rows.length) % rows.length);
    else if (event.key === 'Enter') choose(rows[active], event);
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
    point: (row: PaletteRow) => setWanted(rows.indexOf(row)),
    /** Back to the first row, for a new query. */
    restart: () => setWanted(0),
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

interface Props {
  label: string;
  list: PaletteListState;
  empty?: ReactNode;
}

export function PaletteList({ label, list, empty }: Props) {
  const { listId, groups, activeRow } = list;
  const activeId = activeRow && `${listId}-${activeRow.id}`;
  useEffect(() => {
    if (activeId) document.getElementById(activeId)?.scrollIntoView({ block: 'nearest' });
  }, [activeId]);

  return (
    <div className={styles.list}>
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
      {!activeRow && empty && (
        <p className={styles.empty} role="status">
          {empty}
        </p>
      )}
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
