/*
 * Lists the latest datasets and campaigns below the search box, as links that open them. One query
 * loads both kinds and gives `RecentLinks` an object with two lists, and each list that is not
 * empty becomes a column. The section starts folded, but the query runs as soon as it is mounted,
 * so the links are often there before it is unfolded.
 */
import { useQuery } from '@tanstack/react-query';
import { type ReactNode, useId, useState } from 'react';
import { z } from 'zod';
import { timeAgo } from '../../app/relative-time';
import { listCampaigns, listDatasets } from '../../app/rest';
import { optionalList, reader, text } from '../../app/tolerant';
import { useUI } from '../../app/ui-state';
import { readDatasetPage } from '../data/records';
import styles from './recent-links.module.css';

/**
 * Applies to each kind by itself. For datasets it is sent with the request; campaigns are cut to
 * it after they have arrived.
 */
const LIMIT = 4;

/**
 * Takes the list out of its envelope, so callers get the campaigns themselves.
 */
const readCampaigns = reader(
  z
    .object({ campaigns: optionalList(z.object({ id: z.string(), name: text, status: text })) })
    .transform(({ campaigns }) => campaigns),
);

/** The way back to what was worked on last. */
export function RecentLinks() {
  const ui = useUI();
  const id = useId();
  const [isExpanded, setIsExpanded] = useState(false);
  // Without data the section says that it is loading; "Nothing yet." needs data with both lists
  // empty.
  const { data } = useRecent();
  const openCampaigns = () => ui.setActiveSidebarItem('campaigns');
  return (
    <section className={styles.recent}>
      <button
        type="button"
        className={styles.toggle}
        aria-expanded={isExpanded}
        aria-controls={id}
        onClick={() => setIsExpanded(!isExpanded)}
      >
        Recent {isExpanded ? '▴' : '▾'}
      </button>
      <div id={id} className={styles.links} hidden={!isExpanded}>
        {!data && <p>Loading…</p>}
        {data?.datasets.length === 0 && data.campaigns.length === 0 && <p>Nothing yet.</p>}
        {data && data.datasets.length > 0 && (
          <Column title="Datasets">
            {data.datasets.map(({ id, name, updated_at }) => (
              <LinkRow
                key={id}
                label={name}
                hint={timeAgo(updated_at, 7, (time) => time.toLocaleDateString())}
                onClick={() => ui.openDatasetFromAccounts(id)}
              />
            ))}
          </Column>
        )}
        {data && data.campaigns.length > 0 && (
          <Column title="Campaigns" onHeaderClick={openCampaigns}>
            {data.campaigns.map(({ id, name, status }) => (
              <LinkRow key={id} label={name} hint={status} onClick={() => ui.openCampaign(id)} />
            ))}
          </Column>
        )}
      </div>
    </section>
  );
}

/** Both lists at once; one that fails counts as empty. */
function useRecent() {
  // Because both requests catch their own errors, one failure does not take the other list along.
  // If both fail, the data is two empty lists.
  return useQuery({
    queryKey: ['recent'],
    queryFn: async () => {
      // Both requests start together, so the wait is that of the slower one. Each `catch` stands
      // after its `then` and so also covers an answer that cannot be read.
      const [datasets, campaigns] = await Promise.all([
        listDatasets({ limit: LIMIT })
          .then((answer) => readDatasetPage(answer).datasets)
          .catch((error) => {
            console.error('Failed to load datasets:', error);
            return [];
          }),
        listCampaigns()
          .then((answer) => readCampaigns(answer).slice(0, LIMIT))
          .catch((error) => {
            console.error('Failed to load campaigns:', error);
            return [];
          }),
      ]);
      return { datasets, campaigns };
    },
  });
}

interface ColumnProps {
  title: string;
  /**
   * Without it the title is a disabled button, as for datasets; for campaigns it opens their page.
   */
  onHeaderClick?: () => void;
  children: ReactNode;
}

function Column({ title, onHeaderClick, children }: ColumnProps) {
  return (
    <div>
      <button
        type="button"
        className={styles.title}
        disabled={!onHeaderClick}
        onClick={onHeaderClick}
      >
        {title}
      </button>
      {children}
    </div>
  );
}

/**
 * An empty hint leaves out the small text altogether.
 */
function LinkRow({ label, hint, onClick }: { label: string; hint: string; onClick: () => void }) {
  return (
    <button type="button" className={styles.link} onClick={onClick}>
      <span>{label}</span>
      {hint && <small>{hint}</small>}
    </button>
  );
}
