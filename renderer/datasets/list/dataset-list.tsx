/*
 * Draws the list of datasets that the caller's query has loaded, grouped by age, with a search
 * field above and a button for the next page below. The caller owns the search text, the selection
 * and the query; this component only sorts the datasets into groups and reports clicks and typing.
 * Hiding keeps the whole tree mounted, and on showing it again the focus returns to the entry that
 * was open. Entries carry their id as a data attribute, which is how that entry is found.
 */
import { SearchX, Table2 } from 'lucide-react';
import { useEffect, useMemo, useRef } from 'react';
import { Button, EmptyState, QueryView, RingSpinner, SearchField } from '../../ui';
import type { useDatasets } from '../data/queries';
import type { DatasetSummary } from '../data/records';
import { BUCKET_LABELS, bucketOf } from './buckets';
import styles from './list.module.css';

interface Props {
  list: ReturnType<typeof useDatasets>;
  /** While a dataset takes up all the room. The list keeps its place meanwhile. */
  hidden: boolean;
  selectedId: string | null;
  onSelect: (id: string) => void;
  search: string;
  onSearchChange: (text: string) => void;
  /** Called once typing has paused. */
  onSearch: (text: string) => void;
}

/** The user's datasets by age, to choose from. */
export function DatasetList({
  list: { query, datasets },
  hidden,
  selectedId,
  onSelect,
  search,
  onSearchChange,
  onSearch,
}: Props) {
  const { hasNextPage, isFetchingNextPage } = query;
  // True on the first load, and while rows of an earlier query stand in for those of a new one.
  // The list must not be called empty during either, as the answer isn't known yet.
  const isSearching = query.isPlaceholderData || query.isPending;
  // Ages are measured only when the datasets change, so an entry that passes 24 hours meanwhile
  // stays under its old label until then.
  const buckets = useMemo(
    () =>
      BUCKET_LABELS.map(([id, label]) => ({
        label,
        items: datasets.filter((dataset) => bucketOf(dataset) === id),
      })),
    [datasets],
  );
  const nav = useRef<HTMLElement>(null);
  // The work is in the cleanup, which runs after the list is visible again, since a hidden button
  // can't take focus. It holds the id from the render that hid the list, so it still finds the
  // entry if the selection is cleared in the same step.
  useEffect(() => {
    // Who comes back from a dataset goes on from there.
    if (hidden)
      return () => nav.current?.querySelector<HTMLElement>(`[data-id="${selectedId}"]`)?.focus();
  }, [hidden, selectedId]);

  return (
    <nav ref={nav} className={styles.list} aria-label="Datasets" hidden={hidden}>
      <div className={styles.search}>
        <SearchField
          label="Search datasets"
          value={search}
          onChange={onSearchChange}
          onSearch={onSearch}
          delayMs={250}
        />
        {isSearching && (
          <span role="status" aria-label="Searching">
            <RingSpinner size="sm" />
          </span>
        )}
      </div>
      <div className={styles.items}>
        <QueryView
          query={query}
          failure="Failed to load datasets"
          isEmpty={() => !isSearching && datasets.length === 0}
          empty={
            search.trim() ? (
              <EmptyState icon={SearchX} title="No datasets match that search." />
            ) : (
              <EmptyState icon={Table2} title="No datasets yet." />
            )
          }
        >
          {() =>
            buckets.map(
              ({ label, items }) =>
                items.length > 0 && (
                  <section key={label} aria-label={label}>
                    <h2>{label}</h2>
                    {items.map((item) => (
                      <Item
                        key={item.id}
                        item={item}
                        isSelected={item.id === selectedId}
                        onSelect={onSelect}
                      />
                    ))}
                  </section>
                ),
            )
          }
        </QueryView>
        {hasNextPage && (
          <Button
            size="sm"
            className={styles.more}
            busy={isFetchingNextPage && 'Loading...'}
            onClick={() => void query.fetchNextPage()}
          >
            Load more
          </Button>
        )}
      </div>
    </nav>
  );
}

interface ItemProps {
  item: DatasetSummary;
  isSelected: boolean;
  onSelect: (id: string) => void;
}

/**
 * The data-id must stay the plain dataset id, because the list looks the button up by it to give
 * back the focus.
 */
function Item({ item: { id, name, status }, isSelected, onSelect }: ItemProps) {
  return (
    <button
      type="button"
      data-id={id}
      className={styles.item}
      title={name}
      aria-current={isSelected || undefined}
      onClick={() => onSelect(id)}
    >
      <span>{name}</span>
      {status && <small>{status}</small>}
    </button>
  );
}
