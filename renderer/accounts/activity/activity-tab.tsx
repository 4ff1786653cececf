/*
 * Lists an account's activities, filtered by source and loaded page by page. The chosen source
 * goes into the timeline query, whose activities become entries, and the tab keeps which of them
 * is open.
 */
import { History } from 'lucide-react';
import { useState } from 'react';
import { Button, EmptyState, FilterPills, QueryView } from '../../ui';
import { useTimeline } from '../data/queries';
import { SOURCE_FILTERS } from '../data/vocabulary';
import { ActivityEntry } from './activity-entry';
import styles from './activity-tab.module.css';

/** What has happened with an account, newest first. */
export function ActivityTab({ accountId }: { accountId: string }) {
  const [source, setSource] = useState('');
  // A single id, so opening one entry closes the other; a click on the open one clears it.
  const [openId, setOpenId] = useState<string>();
  const query = useTimeline(accountId, source);

  // The button for more stands outside QueryView and depends on hasNextPage alone.
  return (
    <div className={styles.tab}>
      <FilterPills
        label="Filter activity by source"
        options={SOURCE_FILTERS}
        value={source}
        onChange={(next) => {
          setSource(next);
          // The open entry may be absent under the new filter, and would otherwise be unfolded
          // again on coming back to it.
          setOpenId(undefined);
        }}
      />
      <QueryView
        query={query}
        failure="Failed to load activity. Please try again."
        isEmpty={(activities) => activities.length === 0}
        empty={<EmptyState icon={History} title="No activity yet" />}
      >
        {(activities) => (
          <ol className={styles.timeline} aria-label="Activity timeline">
            {activities.map((activity) => (
              <ActivityEntry
                key={activity.id}
                activity={activity}
                isOpen={activity.id === openId}
                onToggle={() => setOpenId(activity.id === openId ? undefined : activity.id)}
              />
            ))}
          </ol>
        )}
      </QueryView>
      {query.hasNextPage && (
        <Button
          className={styles.more}
          busy={query.isFetchingNextPage && 'Loading…'}
          onClick={() => void query.fetchNextPage()}
        >
          Load more
        </Button>
      )}
    </div>
  );
}
