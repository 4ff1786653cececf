/*
 * Draws the top of an open dataset: its title, the actions on it and its description, and
 * separately the line that counts its rows. Export is handled here directly with the dataset that
 * was passed in, while adding a column and finding more are left to the caller, which opens the
 * dialogs.
 */
import { ArrowDownToLine, Plus, Search } from 'lucide-react';
import { counted } from '../../app/words';
import { Button, IconButton, PanelHeader } from '../../ui';
import type { Dataset } from '../data/records';
import { downloadDatasetCsv } from './export-csv';
import styles from './viewer.module.css';

interface Props {
  /** With only those rows that are shown: just these are exported. */
  dataset: Dataset;
  /** The way back to the list, where there is no room for both. */
  onBack?: () => void;
  onAddColumn: () => void;
  onFindMore: () => void;
}

export function DatasetHeader({ dataset, onBack, onAddColumn, onFindMore }: Props) {
  const { table } = dataset;
  // Any other status, such as "generating", blocks both ways of adding to the dataset, but
  // exporting what is loaded stays possible.
  const isOpen = table.status === 'completed';
  return (
    <>
      <PanelHeader title={table.name} onBack={onBack} backLabel="All datasets">
        <IconButton
          id="dataset-export-csv"
          label="Export CSV"
          aria-label="Export loaded rows to CSV"
          onClick={() => downloadDatasetCsv(dataset)}
        >
          <ArrowDownToLine />
        </IconButton>
        <Button size="sm" disabled={!isOpen} onClick={onAddColumn}>
          <Plus size={13} aria-hidden />
          Add column
        </Button>
        <Button size="sm" variant="primary" disabled={!isOpen} onClick={onFindMore}>
          <Search size={13} aria-hidden />
          Find more
        </Button>
      </PanelHeader>
      {table.description && (
        <p className={styles.description} title={table.description}>
          {table.description}
        </p>
      )}
    </>
  );
}

/**
 * Gives the total, and adds how many rows are at hand when that is fewer: 200 rows of 1200 read
 * "Showing first 200 of 1200".
 */
export function RowCount({ dataset: { rows, totalRows } }: Pick<Props, 'dataset'>) {
  return (
    <p className={styles.count}>
      {counted(totalRows, 'row')}
      {totalRows > rows.length && (
        <>
          {' · '}
          <span>
            Showing first {rows.length} of {totalRows}
          </span>
        </>
      )}
    </p>
  );
}
