/*
 * Shows accounts and datasets as two tabs, with room for one account in detail. There are two ways
 * to that detail: choosing from the list sets selected, which shows it within the accounts tab,
 * while openAccountId from the shared UI state lays a drawer over the whole panel. Both can be set
 * at once, and each has its own way back.
 */
import { Users, X } from 'lucide-react';
import { useState } from 'react';
import { Kept } from '../app/in-sight';
import { useUI, useUIState } from '../app/ui-state';
import { useIsWide } from '../app/use-is-wide';
import { useFreshOnReturn, useVisited } from '../app/views';
import { DatasetsTab } from '../datasets';
import { EmptyState, IconButton, PanelHeader, Tabs } from '../ui';
import styles from './accounts-panel.module.css';
import { useAccountCounts, useRefreshAccounts } from './data/queries';
import { AccountDetail } from './detail/account-detail';
import { AccountList } from './list/account-list';

const TABS = [
  { id: 'entities', label: 'All accounts' },
  { id: 'datasets', label: 'Datasets' },
] as const;

/** The people and companies the user works with, and the datasets that many of them come from. */
export function AccountsPanel() {
  const { activeSidebarItem, accountsSubTab, openAccountId } = useUIState();
  // Datasets open an entity through openAccount rather than setSelected, so the choice made in the
  // list stays as it was.
  const { setAccountsSubTab, openAccount, closeAccount, setActiveSidebarItem } = useUI();
  // The notice travels with the id, so choosing another account replaces both. The id also serves
  // as the detail's key, so nothing typed or loaded into one account's view carries over to the
  // next.
  const [selected, setSelected] = useState<{ id: string; notice?: string }>();
  // When wide, list and detail stand side by side; otherwise the list is hidden while an account
  // is selected.
  const isWide = useIsWide();
  // False both while the counts are still loading and when they are zero, so the hint to choose an
  // account waits until there is one.
  const hasAccounts = Boolean(useAccountCounts().data?.all);
  // A tab is first rendered when its id appears here. While the other is shown it is hidden, not
  // removed.
  const visited = useVisited(accountsSubTab);
  useFreshOnReturn(activeSidebarItem === 'accounts', useRefreshAccounts());

  // The drawer has to stay outside the first Kept: that one turns inert while an account is open,
  // and would take the drawer with it.
  return (
    <div className={styles.panel} data-demo-tour="accounts-panel">
      {/* What the open account covers is out of reach, also for the keyboard. */}
      <Kept className={styles.view} inert={openAccountId !== null}>
        <PanelHeader title="Accounts">
          <IconButton
            label="Close accounts panel"
            tooltipSide="left"
            onClick={() => setActiveSidebarItem('home')}
          >
            <X />
          </IconButton>
        </PanelHeader>
        <Tabs
          ofPanel
          label="Accounts sections"
          tabs={TABS}
          value={accountsSubTab}
          onChange={setAccountsSubTab}
        />
        {visited.includes('entities') && (
          <Kept className={styles.accounts} hidden={accountsSubTab !== 'entities'}>
            {/* Behind an account it stays, with its filter, search, page and place. */}
            <AccountList
              hidden={!isWide && selected !== undefined}
              openId={selected?.id}
              onOpen={(id, notice) => setSelected({ id, notice })}
            />
            {isWide && !selected && hasAccounts && (
              <EmptyState icon={Users} title="Choose an account to see all about it" />
            )}
            {selected && (
              <AccountDetail
                key={selected.id}
                accountId={selected.id}
                notice={selected.notice}
                isBesideList={isWide}
                onBack={() => setSelected(undefined)}
              />
            )}
          </Kept>
        )}
        {visited.includes('datasets') && (
          <Kept className={styles.view} hidden={accountsSubTab !== 'datasets'}>
            <DatasetsTab onOpenEntity={openAccount} />
          </Kept>
        )}
      </Kept>
      {openAccountId !== null && (
        <div className={styles.drawer}>
          <AccountDetail
            key={openAccountId}
            isDrawer
            accountId={openAccountId}
            onBack={closeAccount}
          />
        </div>
      )}
    </div>
  );
}
