/*
 * The view of one account loads it by id and shows a header, a summary, one of three tabs and at
 * most one dialog. The header stands outside the QueryView, so there is a way back while the
 * account loads or if it fails. What lies inside gets a loaded account. The header's buttons only
 * set which dialog is wanted; the dialogs report back through callbacks, which change the tab or
 * leave the view.
 */
import { useRef, useState } from 'react';
import { useIsHere } from '../../app/late-answers';
import { Banner, QueryView, Tabs, useEscape, useFocusInside } from '../../ui';
import { ActivityTab } from '../activity/activity-tab';
import { LogInteractionDialog } from '../activity/log-interaction-dialog';
import { useAccount } from '../data/queries';
import styles from './account-detail.module.css';
import { AccountHeader } from './account-header';
import { AccountSummary } from './account-summary';
import { ArchiveDialog } from './archive-dialog';
import { ConnectionsTab } from './connections-tab';
import { OverviewTab } from './overview-tab';

/**
 * With "as const" the ids are literal types, so the tab state below accepts these three and a
 * misspelt one fails to compile.
 */
const TABS = [
  { id: 'overview', label: 'Overview' },
  { id: 'activity', label: 'Activity' },
  { id: 'connections', label: 'Connections' },
] as const;

interface Props {
  accountId: string;
  /** Whether it lies over the panel: then Escape closes it. */
  isDrawer?: boolean;
  /** Then no way leads back to it. */
  isBesideList?: boolean;
  /** What the user should know about how it came here. */
  notice?: string;
  /**
   * Called by the header's way back, by Escape in a drawer, and once the account is archived.
   */
  onBack: () => void;
}

/** All about one account. Give it the id as its key: nothing of one may last into the next. */
export function AccountDetail(props: Props) {
  const { accountId, isDrawer = false, isBesideList = false, notice, onBack } = props;
  const query = useAccount(accountId);
  // The choice lasts while this view is mounted, and a logged interaction moves it to Activity. A
  // new key is what brings it back to Overview for the next account.
  const [tab, setTab] = useState<(typeof TABS)[number]['id']>('overview');
  // One value for both dialogs, so they cannot be open together. The header's buttons for them are
  // disabled until there is an account.
  const [dialog, setDialog] = useState<'log' | 'archive'>();
  const view = useRef<HTMLElement>(null);
  // Beside a list this is switched off, so that the focus can stay in the list.
  useFocusInside(view, !isBesideList);
  useEscape(view, onBack, isDrawer);
  // Asked when archiving has ended, not when it starts: the answer may come after the user has
  // left, and onBack would then act on whatever is shown by that time.
  const isHere = useIsHere();
  const close = () => setDialog(undefined);

  return (
    <section ref={view} className={styles.detail} tabIndex={-1} aria-label="Account">
      <AccountHeader
        account={query.data}
        onBack={isBesideList ? undefined : onBack}
        onLog={() => setDialog('log')}
        onArchive={() => setDialog('archive')}
      />
      <QueryView query={query} failure="Failed to load entity. Please try again.">
        {(account) => (
          <>
            {notice && (
              <Banner tone="warning" className={styles.notice}>
                {notice}
              </Banner>
            )}
            <AccountSummary account={account} />
            <div className={styles.tabs}>
              <Tabs label="Entity detail tabs" tabs={TABS} value={tab} onChange={setTab} />
            </div>
            {tab === 'overview' && <OverviewTab account={account} />}
            {tab === 'activity' && <ActivityTab accountId={accountId} />}
            {tab === 'connections' && <ConnectionsTab account={account} />}
            {dialog === 'log' && (
              <LogInteractionDialog
                account={account}
                onClose={close}
                onLogged={() => setTab('activity')}
              />
            )}
            {dialog === 'archive' && (
              <ArchiveDialog
                account={account}
                onClose={close}
                onArchived={() => isHere.current && onBack()}
              />
            )}
          </>
        )}
      </QueryView>
    </section>
  );
}
