/*
 * Shows one dataset with its toolbar, table, row preview and the two dialogs that add to it.
 * useDataset delivers the data and the columns still being filled; the search text comes from the
 * caller and narrows the loaded rows into a second dataset, shown. The header gets that narrowed
 * one, so an export follows the search, while the table takes its rows from it and the rest from
 * the full data. Preview and dialog are local state, and the dialogs report to the same follower
 * that useDataset was given.
 */
import { CloudOff, RotateCw } from 'lucide-react';
import { useDeferredValue, useMemo, useRef, useState } from 'react';
import { briefErrorText } from '../../app/friendly-errors';
import {
  Banner,
  Button,
  EmptyState,
  Loading,
  PanelHeader,
  SearchField,
  useFocusInside,
} from '../../ui';
import { searchRows } from '../data/cells';
import type { Follower } from '../data/follower';
import { useDataset } from '../data/queries';
import type { DatasetRow } from '../data/records';
import { AddColumnDialog } from './add-column-dialog';
import { FindMoreDialog } from './find-more-dialog';
import { DatasetHeader, RowCount } from './header';
import { RowPreview } from './row-preview';
import { DatasetTable } from './table';
import styles from './viewer.module.css';

interface Props {
  datasetId: string;
  follower: Follower;
  /** Kept from one dataset to the next. */
  search: string;
  onSearchChange: (text: string) => void;
  onOpenEntity: (entityId: string) => void;
  onBack?: () => void;
}

/** One dataset: its rows as they arrive, and what can be done with them. */
export function DatasetView({
  datasetId,
  follower,
  search,
  onSearchChange,
  onOpenEntity,
  onBack,
}: Props) {
  const { query, pendingColumns } = useDataset(datasetId, follower);
  const { data, error } = query;
  // Holds the row itself rather than its id, so an open preview keeps the values it was opened
  // with, even if the row is reloaded or filtered out.
  const [preview, setPreview] = useState<DatasetRow | null>(null);
  // One value for both dialogs, so they can't be open together.
  const [dialog, setDialog] = useState<'find-more' | 'add-column' | null>(null);
  const view = useRef<HTMLElement>(null);
  useFocusInside(view, onBack !== undefined);
  // Typing never waits for the rows.
  const rowSearch = useDeferredValue(search);
  // Stays undefined until there is data. Only the rows are replaced: totalRows still counts the
  // whole dataset.
  const shown = useMemo(
    () => data && { ...data, rows: searchRows(data.rows, rowSearch) },
    [data, rowSearch],
  );

  // With no search under way this also adds placeholder rows below the real ones: 10 rows get 5,
  // 11 get 4, and 13 get 3, since the remainder of 2 is raised to the minimum.
  const isGenerating = data?.table.status === 'generating';

  // An error takes the whole panel only when nothing was ever loaded. Once there is data, a failed
  // reload ends up in the banner further down and the rows stay.
  if (!data || !shown) {
    return (
      <section ref={view} className={styles.view} tabIndex={-1} aria-label="Dataset">
        {onBack && <PanelHeader title="" onBack={onBack} backLabel="All datasets" />}
        {error ? (
          <div role="alert">
            <EmptyState icon={CloudOff} title={briefErrorText(error)}>
              <Button size="sm" onClick={() => void query.refetch()}>
                <RotateCw size={13} aria-hidden />
                Try again
              </Button>
            </EmptyState>
          </div>
        ) : (
          <Loading label="Loading..." />
        )}
      </section>
    );
  }

  // Goes by the text as typed, not the deferred one, so the note about the loaded window can
  // appear before the rows are narrowed. Blanks alone don't count as a search.
  const isSearching = search.trim() !== '';
  // Shared by both dialogs, which are mounted only while open and so start afresh each time.
  const addition = { datasetId, name: data.table.name, follower, onClose: () => setDialog(null) };

  return (
    <section ref={view} className={styles.view} tabIndex={-1} aria-label={data.table.name}>
      <DatasetHeader
        dataset={shown}
        onBack={onBack}
        onAddColumn={() => setDialog('add-column')}
        onFindMore={() => setDialog('find-more')}
      />
      <div className={styles.toolbar}>
        <SearchField
          id="dataset-search"
          label="Search rows"
          value={search}
          onChange={onSearchChange}
        />
        <RowCount dataset={shown} />
      </div>
      {isGenerating && (
        <p className={styles.generating} role="status">
          <span />
          Generating leads… rows will appear as they're ready.
        </p>
      )}
      {isSearching && data.totalRows > data.rows.length && (
        <p className={styles.capped} role="note">
          Searching the first {data.rows.length} of {data.totalRows} rows. Matches outside the
          loaded window are not shown.
        </p>
      )}
      {error && (
        <Banner tone="error">{briefErrorText(error)} Your rows are as they were last.</Banner>
      )}
      <DatasetTable
        dataset={data}
        rows={shown.rows}
        onRowClick={setPreview}
        openRowId={preview?.id}
        skeletonRowCount={isGenerating && !isSearching ? skeletonRows(shown.rows.length) : 0}
        pendingColumns={pendingColumns}
      />
      {preview && (
        <RowPreview
          row={preview}
          columns={data.columns}
          onClose={() => setPreview(null)}
          onOpenEntity={(entityId) => {
            // The preview is closed first, so it doesn't lie over what the caller opens.
            setPreview(null);
            onOpenEntity(entityId);
          }}
        />
      )}
      {dialog === 'find-more' && <FindMoreDialog {...addition} />}
      {dialog === 'add-column' && <AddColumnDialog {...addition} />}
    </section>
  );
}

/** Fills up the last five rows, and always hints at some. */
const skeletonRows = (count: number) => Math.max(3, 5 - (count % 5));
