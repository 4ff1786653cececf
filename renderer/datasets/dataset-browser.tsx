/*
 * Puts the list of datasets and the rows of the selected one side by side, or shows one of them
 * where the window is narrow. The selection lives in the shared UI state, while the searches and
 * the Follower are held here, above the view that is built anew for each dataset. The list is
 * loaded by the settled search and refreshed when the user returns or when a selected dataset
 * isn't in it.
 */
import { useQueryClient } from '@tanstack/react-query';
import { Table2 } from 'lucide-react';
import { useEffect, useEffectEvent, useState } from 'react';
import { useUI, useUIState } from '../app/ui-state';
import { useIsWide } from '../app/use-is-wide';
import { useFreshOnReturn } from '../app/views';
import { EmptyState, Loading } from '../ui';
import { Follower } from './data/follower';
import { useDatasets } from './data/queries';
import { DatasetList } from './list/dataset-list';
import styles from './list/list.module.css';
import { DatasetView } from './viewer/dataset-view';

interface Props {
  /** Shows the account that a row is known to be. */
  onOpenEntity: (entityId: string) => void;
}

/** The user's datasets, and the one that is open; where there is no room for both, one of them. */
export function DatasetBrowser({ onOpenEntity }: Props) {
  const ui = useUI();
  const { selectedDatasetId: selectedId } = useUIState();
  const isWide = useIsWide();
  // Made once and kept while the browser is mounted, so that switching to another dataset doesn't
  // end the wait for columns asked for in the first.
  const [follower] = useState(() => new Follower());
  const [listSearch, setListSearch] = useState('');
  // The list is queried by this text, not by the one in the field, so typing alone sends no
  // request.
  const [settledSearch, setSettledSearch] = useState('');
  const [rowSearch, setRowSearch] = useState('');
  const list = useDatasets(settledSearch);
  const { datasets, query } = list;
  useFreshList(list, selectedId);

  const first = datasets[0]?.id;
  // Where there is room for one alone, no selection means that the list is shown. Choosing the
  // first there would undo the way back at once.
  useEffect(() => {
    if (isWide && !selectedId && first) ui.setSelectedDatasetId(first);
  }, [isWide, selectedId, first, ui]);

  // The list gives way to a full-size message only if no search and no error explains why it is
  // empty. Both texts are checked, as the field may be cleared while the results still belong to
  // the old search; otherwise the search field would vanish.
  if (!selectedId && datasets.length === 0 && !listSearch && !settledSearch && !query.error) {
    return (
      <div className={styles.whole}>
        {query.isPending ? (
          <Loading label="Loading..." />
        ) : (
          <EmptyState
            icon={Table2}
            title="No datasets yet."
            text="Ask Tindral in chat — for example, “find me VP sales at fintech companies, Series B+”."
          />
        )}
      </div>
    );
  }

  return (
    <div className={styles.tab} data-wide={isWide || undefined}>
      <DatasetList
        list={list}
        hidden={!isWide && selectedId !== null}
        selectedId={selectedId}
        onSelect={ui.setSelectedDatasetId}
        search={listSearch}
        onSearchChange={setListSearch}
        onSearch={setSettledSearch}
      />
      {selectedId ? (
        <DatasetView
          key={selectedId}
          datasetId={selectedId}
          follower={follower}
          search={rowSearch}
          onSearchChange={setRowSearch}
          onOpenEntity={onOpenEntity}
          onBack={isWide ? undefined : () => ui.setSelectedDatasetId(null)}
        />
      ) : (
        isWide && <p className={styles.hint}>Select a dataset to view its rows.</p>
      )}
    </div>
  );
}

/** Datasets are also made elsewhere: in the chat, at home, by the agent on its own. */
function useFreshList(
  { query, datasets }: ReturnType<typeof useDatasets>,
  selectedId: string | null,
) {
  const { activeSidebarItem, accountsSubTab } = useUIState();
  // The sub-tab's name while the accounts are shown, and false anywhere else.
  const place = activeSidebarItem === 'accounts' && accountsSubTab;
  const client = useQueryClient();
  useFreshOnReturn(place, (options) => {
    void query.refetch(options);
    // The agent may have added to the one that is open.
    void client.invalidateQueries({ queryKey: ['dataset'] }, options);
  });
  // A load that is already under way is joined and not started over.
  const reload = useEffectEvent(() => void query.refetch({ cancelRefetch: false }));
  const isListed = useEffectEvent((id: string) => datasets.some((dataset) => dataset.id === id));
  // Runs when the selection changes, not when the list does. A dataset beyond the loaded pages
  // stays unlisted after a reload, and would otherwise be asked for again with each new list.
  useEffect(() => {
    if (selectedId && !isListed(selectedId)) reload();
  }, [selectedId]);
}
