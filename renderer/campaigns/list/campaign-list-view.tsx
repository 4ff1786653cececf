/*
 * Shows the campaigns as cards that can be narrowed by status and by search. The whole list comes
 * from one query and is filtered here, so neither control asks the backend again. The filter and
 * the search text are local state, while the open campaign belongs to the caller. An empty backend
 * list and a filter that matches nothing are told apart: only the first offers to create a
 * campaign.
 */
import { SearchX, Send } from 'lucide-react';
import { type ReactNode, useMemo, useState } from 'react';
import { useUI } from '../../app/ui-state';
import { searchFor } from '../../app/words';
import {
  type Brand,
  BrandMark,
  Button,
  EmptyState,
  FilterPills,
  ListPane,
  QueryView,
  SearchField,
} from '../../ui';
import card from '../card.module.css';
import { useCampaigns, type useConnections } from '../data/queries';
import type { Campaign } from '../data/records';
import { FILTER_LABELS } from '../data/vocabulary';
import { CampaignCard } from './campaign-card';
import styles from './campaign-list-view.module.css';

/**
 * Derived from the labels, so an entry added there is accepted here as well.
 */
type Filter = (typeof FILTER_LABELS)[number]['id'];

interface Props {
  hidden: boolean;
  /** The campaign that is open. */
  openId: string | undefined;
  /**
   * Only an explicit false brings up the hint to connect; a state that is not known yet shows
   * nothing.
   */
  connections: ReturnType<typeof useConnections>;
  onSelectCampaign: (campaignId: string) => void;
  onNewCampaign: () => void;
}

export function CampaignListView({
  hidden,
  openId,
  connections: { gmail, linkedin },
  onSelectCampaign,
  onNewCampaign,
}: Props) {
  const query = useCampaigns();
  const [filter, setFilter] = useState<Filter>('all');
  const [search, setSearch] = useState('');
  // Until the query has data the list counts as empty, so the pills can be drawn while it loads.
  const campaigns = query.data ?? [];
  // Worked out again only when the list, the filter or the search text changes, not when another
  // campaign is opened.
  const found = useMemo(
    () => findCampaigns(campaigns, filter, search),
    [campaigns, filter, search],
  );

  // The pills count over all campaigns, not over those found: with 2 active ones the pill says 2
  // even if the search leaves 1. A count of 0 becomes undefined, so no number is passed on.
  return (
    <ListPane hidden={hidden}>
      <div className={styles.controls}>
        <SearchField
          label="Search campaigns"
          placeholder="Search campaigns…"
          value={search}
          onChange={setSearch}
        />
        <FilterPills
          label="Status"
          options={FILTER_LABELS.map((option) => ({
            ...option,
            count: campaigns.filter(({ status }) => status === option.id).length || undefined,
          }))}
          value={filter}
          onChange={setFilter}
        />
        {gmail === false && (
          <ConnectHint brand="gmail">Connect Gmail to send campaigns</ConnectHint>
        )}
        {linkedin === false && (
          <ConnectHint brand="linkedin">Connect LinkedIn to send outreach</ConnectHint>
        )}
      </div>
      <div className={styles.list}>
        <QueryView
          query={query}
          failure="Failed to load campaigns"
          isEmpty={({ length }) => length === 0}
          empty={
            <EmptyState
              icon={Send}
              title="No campaigns yet"
              text="Create your first campaign and start reaching your audience."
            >
              <Button variant="primary" onClick={onNewCampaign}>
                Create campaign
              </Button>
            </EmptyState>
          }
        >
          {() =>
            found.length === 0 ? (
              <EmptyState icon={SearchX} title="No campaigns match your filter." />
            ) : (
              <ul className={card.cards}>
                {found.map((campaign) => (
                  <li key={campaign.id}>
                    <CampaignCard
                      campaign={campaign}
                      isOpen={campaign.id === openId}
                      onOpen={onSelectCampaign}
                    />
                  </li>
                ))}
              </ul>
            )
          }
        </QueryView>
      </div>
    </ListPane>
  );
}

/**
 * Connecting is done in the settings, so the button opens those whatever the brand.
 */
function ConnectHint({ brand, children }: { brand: Brand; children: ReactNode }) {
  const { openSettings } = useUI();
  return (
    <div className={styles.connect} role="status">
      <BrandMark brand={brand} size={16} />
      <span>{children}</span>
      <Button size="sm" onClick={openSettings}>
        Connect
      </Button>
    </div>
  );
}

/** In the backend's order. */
function findCampaigns(campaigns: Campaign[], filter: Filter, search: string): Campaign[] {
  // The test is built once from the search text and then used for each campaign.
  const isFound = searchFor(search);
  // Status and search must both fit; 'all' lets every status through. Filtering keeps the order
  // and leaves the query's own array untouched.
  return campaigns.filter(
    ({ status, name, description }) =>
      (filter === 'all' || status === filter) && isFound(name, description),
  );
}
