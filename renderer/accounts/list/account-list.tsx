/*
 * Shows the accounts page by page, with search, type filters and the dialogs that add accounts.
 * One request object drives it: the controls replace it, the query follows it, and the list
 * scrolls to the top when it changes. The text in the search field is held apart from the request,
 * so typing alone loads nothing. Searches aren't paged; they show a single batch of results with a
 * note when there are more.
 */
import { Plus, SearchX, Users } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import {
  BrandMark,
  Button,
  EmptyState,
  FilterPills,
  ListPane,
  QueryView,
  SearchField,
} from '../../ui';
import { ConnectionsDialog } from '../connections/connections-dialog';
import {
  type ListRequest,
  PAGE_SIZE,
  type TypeFilter,
  useAccountCounts,
  useAccounts,
} from '../data/queries';
import styles from './account-list.module.css';
import { AccountRow } from './account-row';
import { CreateAccountDialog } from './create-account-dialog';
import { Pager } from './pager';

/**
 * The ids serve both as the request's filter and as keys into the counts, so a new pill needs an
 * id that both know.
 */
const FILTERS: { id: TypeFilter; label: string }[] = [
  { id: 'person', label: 'People' },
  { id: 'company', label: 'Companies' },
  { id: 'custom', label: 'Other' },
  { id: 'all', label: 'All' },
];

interface Props {
  /**
   * Goes to ListPane alone; changing it doesn't reset the page, the search or an open dialog.
   */
  hidden: boolean;
  /** The account that is shown beside the list. */
  openId: string | undefined;
  /** With what the user should know about the account, if anything. */
  onOpen: (accountId: string, notice?: string) => void;
}

export function AccountList({ hidden, openId, onOpen }: Props) {
  // The request may also carry lastPage, the page whose rows were on screen when the user moved
  // on. Going from page 2 to 3 gives page 3 with lastPage 2; if page 3 can't be loaded, retry asks
  // for page 2 and clears lastPage, so that a further failure is simply fetched again. Changing
  // the search or the filter drops it, since it belongs to another set of rows.
  const [request, setRequest] = useState<ListRequest>({ filter: 'person', search: '', page: 1 });
  // What the field shows now. Picking a filter sends this text along, so a search typed but not
  // yet sent takes effect with it.
  const [text, setText] = useState('');
  // Undefined means that no dialog is open; one value for both keeps them from being open
  // together.
  const [dialog, setDialog] = useState<'create' | 'connections'>();
  // Until the counts arrive the pills get undefined as their count and can be used all the same.
  const { data: counts } = useAccountCounts();
  const query = useAccounts(request);
  const list = useRef<HTMLDivElement>(null);
  // Blank text counts as no search, so spaces alone keep the paging and the normal messages.
  const isSearch = request.search.trim() !== '';
  // Zero while searching or before data arrives, which hides the pager and keeps the correction
  // below from running. If the total drops from one row more than two full pages to exactly two,
  // the count goes from 3 to 2, and a request for page 3 is moved to page 2 during this render.
  const pageCount = isSearch ? 0 : Math.ceil((query.data?.total ?? 0) / PAGE_SIZE);
  // The last page may have lost its last row.
  if (pageCount > 0 && request.page > pageCount) setRequest({ ...request, page: pageCount });

  /** A page that can't be had leads back to the one that was there before. */
  const retry = () =>
    query.data || !request.lastPage
      ? query.refetch()
      : setRequest({ ...request, page: request.lastPage, lastPage: undefined });

  // biome-ignore lint/correctness/useExhaustiveDependencies: other rows begin at the top
  useEffect(() => void list.current?.scrollTo(0, 0), [request]);

  // A search that differs from the current one only in outer spaces returns the same request
  // object, so React neither fetches nor scrolls for it. QueryView gets retry in place of the
  // query's own refetch.
  return (
    <ListPane hidden={hidden}>
      <div className={styles.controls}>
        <div data-demo-tour="accounts-search">
          <SearchField
            label="Search accounts"
            placeholder="Search accounts…"
            value={text}
            onChange={setText}
            onSearch={(search) =>
              setRequest((before) =>
                before.search.trim() === search.trim()
                  ? before
                  : { ...before, search, page: 1, lastPage: undefined },
              )
            }
          />
        </div>
        <div data-demo-tour="accounts-filters">
          <FilterPills
            label="Type of account"
            options={FILTERS.map((option) => ({ ...option, count: counts?.[option.id] }))}
            value={request.filter}
            onChange={(filter) => setRequest({ filter, search: text, page: 1 })}
          />
        </div>
      </div>
      <div ref={list} className={styles.list} data-demo-tour="accounts-list">
        <QueryView
          query={{ ...query, refetch: retry }}
          failure={isSearch ? 'Failed to search accounts' : 'Failed to load accounts'}
          isEmpty={({ accounts }) => accounts.length === 0}
          empty={
            <EmptyState
              icon={isSearch ? SearchX : Users}
              title="No accounts yet"
              text={isSearch ? 'Try a different search' : 'Add your first account below'}
            />
          }
        >
          {({ page: lastPage, accounts, total }) => (
            <>
              <ul>
                {accounts.map((account) => (
                  <li key={account.id}>
                    <AccountRow account={account} isOpen={account.id === openId} onOpen={onOpen} />
                  </li>
                ))}
              </ul>
              {isSearch && total > accounts.length && (
                <p className={styles.note}>
                  First {accounts.length} of {total.toLocaleString()}
                </p>
              )}
              <Pager
                page={request.page}
                pageCount={pageCount}
                onChange={(page) => setRequest({ ...request, page, lastPage })}
              />
            </>
          )}
        </QueryView>
      </div>
      <footer className={styles.foot} data-demo-tour="accounts-create">
        <Button
          variant="primary"
          aria-label="Create a new account"
          onClick={() => setDialog('create')}
        >
          <Plus size={15} aria-hidden />
          Create Account
        </Button>
        <Button aria-label="Import from LinkedIn" onClick={() => setDialog('connections')}>
          <BrandMark brand="linkedin" size={15} />
          Import
        </Button>
      </footer>
      {dialog === 'create' && (
        <CreateAccountDialog onClose={() => setDialog(undefined)} onCreated={onOpen} />
      )}
      {dialog === 'connections' && <ConnectionsDialog onClose={() => setDialog(undefined)} />}
    </ListPane>
  );
}
