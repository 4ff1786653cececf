/*
 * Lists the connections page by page, with a search and a removal that takes two presses. The
 * search and page being asked for form one state, apart from the text in the field, and
 * useConnections fetches by them. useRemoval knows which row is armed; a Row only shows this and
 * reports its clicks through `press`. After a removal the network queries are refreshed, and rows
 * and page count follow from the new data.
 */
import { ExternalLink, Trash2 } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import type { NetworkConnection } from '../../../bridge/accounts';
import { useTellingMutation } from '../../app/late-answers';
import { deleteNetworkConnection } from '../../app/rest';
import { usePassing } from '../../app/timers';
import { Button, IconButton, OutsideLink, QueryView, ScrollTable, SearchField } from '../../ui';
import { Pager } from '../list/pager';
import styles from './connections-dialog.module.css';
import { PAGE_SIZE, useConnections, useRefreshConnections } from './queries';

const ARMED_MS = 4000;

interface Props {
  onError: (text: string) => void;
  /** What can be done with all of them. */
  children: ReactNode;
}

export function ConnectionsTable({ onError, children }: Props) {
  const [text, setText] = useState('');
  // Search and page change in one step, so a new search is never requested with the page of the
  // old one: from page 7 of everything it goes straight to page 1 of the hits.
  const [{ search, page }, setRequest] = useState({ search: '', page: 1 });
  const query = useConnections(search, page);
  const removal = useRemoval(onError);
  // 101 connections at 50 a page make 3 pages. Once the only row of page 3 is removed, 100 make 2,
  // and the state set below during rendering lets React start over with page 2 at once. A count of
  // 0, from missing data or an empty result, is left alone, because pages begin at 1.
  const pageCount = Math.ceil((query.data?.total ?? 0) / PAGE_SIZE);
  // The last page may have lost its last row.
  if (pageCount > 0 && page > pageCount) setRequest({ search, page: pageCount });

  return (
    <>
      <div className={styles.controls}>
        <SearchField
          label="Search connections"
          placeholder="Search name, company, title..."
          value={text}
          onChange={setText}
          onSearch={(next) => next !== search && setRequest({ search: next, page: 1 })}
        />
        {children}
      </div>
      <QueryView
        query={query}
        isEmpty={(data) => data.connections.length === 0}
        empty={
          <p className={styles.none}>
            {search ? 'No connections match your search.' : 'No connections imported yet.'}
          </p>
        }
      >
        {({ connections }) => (
          <ScrollTable label="LinkedIn connections" className={styles.table}>
            <thead>
              <tr>
                <th>Name</th>
                <th>Title / Company</th>
                <th>Connected</th>
                <td />
              </tr>
            </thead>
            <tbody>
              {connections.map((connection) => (
                <Row
                  key={connection.id}
                  connection={connection}
                  isArmed={removal.armedId === connection.id}
                  onRemove={removal.press}
                />
              ))}
            </tbody>
          </ScrollTable>
        )}
      </QueryView>
      <Pager
        page={page}
        pageCount={pageCount}
        onChange={(next) => setRequest({ search, page: next })}
      />
    </>
  );
}

interface RowProps {
  connection: NetworkConnection;
  /**
   * Decided by the table and not by the row, so that arming one row can disarm another.
   */
  isArmed: boolean;
  onRemove: (connection: NetworkConnection) => void;
}

function Row({ connection, isArmed, onRemove }: RowProps) {
  const { full_name, title, company, linkedin_url, connected_on } = connection;
  // If title or company is missing, the dot goes too; if both are, the cell falls back to a dash.
  const work = [title, company].filter(Boolean).join(' · ');
  return (
    <tr>
      <td title={full_name}>
        <span>{full_name}</span>
        {linkedin_url && (
          <OutsideLink href={linkedin_url}>
            <ExternalLink size={12} aria-label="View on LinkedIn" />
          </OutsideLink>
        )}
      </td>
      <td title={work}>{work || '—'}</td>
      <td>{connected_on || '—'}</td>
      <td>
        {isArmed ? (
          <Button
            variant="danger"
            size="sm"
            title="Click again to confirm"
            // The second half of a double click has not read the question.
            onClick={({ detail }) => detail < 2 && onRemove(connection)}
          >
            Delete?
          </Button>
        ) : (
          <IconButton
            label={`Remove ${full_name}`}
            tooltipSide="left"
            onClick={() => onRemove(connection)}
          >
            <Trash2 />
          </IconButton>
        )}
      </td>
    </tr>
  );
}

/** The first press asks, the second one within a few seconds removes. */
function useRemoval(onError: (text: string) => void) {
  // There is one id for the whole table. Pressing row A and then row B arms B and removes nothing;
  // only B pressed again removes B.
  const [armedId, setArmedId] = usePassing<string>(ARMED_MS);
  const refresh = useRefreshConnections();
  const removal = useTellingMutation({
    mutationFn: ({ id }: NetworkConnection) => deleteNetworkConnection(id),
    // Needs the name as well as the id, which is why the whole connection is passed to the
    // mutation.
    notDone: ({ full_name }) => `${full_name} is still among your LinkedIn connections.`,
    onSuccess: refresh,
    onError: (error) => onError(error.message),
  });

  const press = (connection: NetworkConnection) => {
    const isArmed = armedId === connection.id;
    // A confirmed row is disarmed as its request goes out, so a further press during the removal
    // asks again instead of sending a second one.
    setArmedId(isArmed ? undefined : connection.id);
    if (isArmed) removal.mutate(connection);
  };
  return { armedId, press };
}
