/*
 * Draws a table row, filled or as a skeleton, at a height worked out from its index instead of the
 * flow of the table. Both kinds put the connection cell right after the first column, in line with
 * the table's head. The filled row also carries its index in `data-index`, from which the table's
 * event handlers learn which row was meant.
 */
import { memo } from 'react';
import type { NetworkConnection } from '../../../bridge/accounts';
import type { DatasetColumn, DatasetRow } from '../data/records';
import { DatasetTableCell } from './cell';
import { ConnectionBadge } from './connection-badge';
import styles from './table.module.css';
import { ROW_HEIGHT } from './use-rows-in-sight';

interface RowProps {
  id: string;
  row: DatasetRow;
  index: number;
  isTabStop: boolean;
  isOpen: boolean;
  columns: DatasetColumn[];
  /** The user's connections that this lead is. */
  known: NetworkConnection[] | undefined;
  pendingColumns: ReadonlySet<string> | undefined;
}

export const Row = memo(
  ({ id, row, index, isTabStop, isOpen, columns, known, pendingColumns }: RowProps) => {
    // Only where the focus is: else it would have to pass every link of the table.
    const tabIndex = isTabStop ? 0 : -1;
    const cell = (column: DatasetColumn) => (
      <td key={column.id}>
        <DatasetTableCell
          value={row.cells[column.id]}
          columnType={column.column_type}
          pending={pendingColumns?.has(column.id)}
          tabIndex={tabIndex}
        />
      </td>
    );
    // Index 3 stands at 3 × 36 = 108 pixels and is announced as "Row 4", since the label counts
    // from one.
    return (
      <tr
        id={id}
        style={{ top: index * ROW_HEIGHT }}
        data-index={index}
        data-open={isOpen || undefined}
        aria-label={`Row ${index + 1}`}
        tabIndex={tabIndex}
      >
        {columns.slice(0, 1).map(cell)}
        <td data-warm>
          {known && known.length > 0 && <ConnectionBadge connections={known} tabIndex={tabIndex} />}
        </td>
        {columns.slice(1).map(cell)}
      </tr>
    );
  },
);

/**
 * Has no `data-index`, so a click on it gives NaN as the index, and the table finds no row to
 * open.
 */
export function SkeletonRow({ index, columns }: { index: number; columns: DatasetColumn[] }) {
  const cell = ({ id }: DatasetColumn) => (
    <td key={id}>
      <span className={styles.bar} />
    </td>
  );
  return (
    <tr style={{ top: index * ROW_HEIGHT }} aria-busy data-skeleton>
      {columns.slice(0, 1).map(cell)}
      <td data-warm aria-hidden />
      {columns.slice(1).map(cell)}
    </tr>
  );
}
