/*
 * Shows the accounts of one service on a card, with the ways to add, reconnect and leave them. The
 * caller supplies the wording as `service`, the accounts as `query` and the actions as callbacks,
 * so nothing here depends on a particular service. It also calls `useAccountWork` and passes the
 * outcome in as `work`: its `run` carries out an action, its `busy` marks the row concerned and
 * its `report` appears above the list.
 */
import { useQueryClient } from '@tanstack/react-query';
import { type ReactNode, useState } from 'react';
import { type Brand, Button, ConfirmDialog } from '../../ui';
import { ReportBanner, useReport } from '../use-report';
import {
  ConnectionCard,
  ConnectionList,
  ConnectionRow,
  Loaded,
  NothingConnected,
} from './connection-card';

interface Account {
  id: string;
  isPrimary: boolean;
}

/** How a service with accounts presents itself. */
export interface Service {
  id: string;
  brand: Brand;
  title: string;
  text: string;
  loading: string;
  empty: { title: string; text: string; action: string };
  disconnectTitle: string;
}

/**
 * Generic in the account, so the callbacks get the service's own type with all its fields, while
 * the section itself relies on `id` and `isPrimary`.
 */
interface Props<One extends Account> {
  service: Service;
  query: { data: One[] | undefined; error: unknown; isFetching: boolean; refetch: () => unknown };
  work: ReturnType<typeof useAccountWork>;
  /**
   * `works` steers the row: it sets the tone and decides whether the extra action or "Reconnect"
   * is offered.
   */
  describe: (account: One) => { name: string; status: string; works: boolean };
  /** What to call leaving an account, where that isn't "Disconnect". */
  leaveLabel?: (account: One) => string;
  /** What else can be done with an account that works. */
  extra: (account: One) => { label: string; busyLabel: string; run: () => void } | undefined;
  isConnecting?: boolean;
  /** With the account that is to be connected again. */
  onConnect: (account?: One) => void;
  disconnectText: (account: One) => string;
  onDisconnect: (account: One) => void;
  children?: ReactNode;
}

/** The accounts of one service: how to add one, connect it again and leave it. */
export function AccountsSection<One extends Account>(props: Props<One>) {
  const { service, query, work, isConnecting, onConnect } = props;
  // Holds the account in question and at the same time says that the dialog is open, so the two
  // can't disagree.
  const [leaving, setLeaving] = useState<One | null>(null);
  // Shared by both buttons for adding. The arrow function matters: passed directly, `onConnect`
  // would get the click event as the account to connect again.
  const connect = { busy: isConnecting && 'Waiting…', onClick: () => onConnect() };
  return (
    <ConnectionCard
      id={service.id}
      brand={service.brand}
      title={service.title}
      text={service.text}
      action={
        <Button size="sm" {...connect}>
          Add Account
        </Button>
      }
    >
      <ReportBanner report={work.report} />
      <Loaded query={query} label={service.loading}>
        {(accounts) =>
          accounts.length === 0 ? (
            <NothingConnected title={service.empty.title} text={service.empty.text}>
              <Button size="sm" variant="primary" {...connect}>
                {service.empty.action}
              </Button>
            </NothingConnected>
          ) : (
            <ConnectionList>
              {accounts.map((account) => (
                <Row key={account.id} {...props} account={account} onLeave={setLeaving} />
              ))}
            </ConnectionList>
          )
        }
      </Loaded>
      {props.children}
      <ConfirmDialog
        open={leaving !== null}
        title={service.disconnectTitle}
        confirmLabel="Disconnect"
        danger
        onCancel={() => setLeaving(null)}
        onConfirm={() => {
          // Closes the dialog before the work starts; its progress shows in the row. `leaving`
          // still holds the account on the next line, since setting the state doesn't change the
          // value this render has captured.
          setLeaving(null);
          if (leaving) props.onDisconnect(leaving);
        }}
      >
        {leaving && props.disconnectText(leaving)}
      </ConfirmDialog>
    </ConnectionCard>
  );
}

interface RowProps<One extends Account> extends Props<One> {
  account: One;
  onLeave: (account: One) => void;
}

function Row<One extends Account>({ account, onLeave, work, ...props }: RowProps<One>) {
  const { name, status, works } = props.describe(account);
  const extra = works ? props.extra(account) : undefined;
  // Undefined for rows other than the one being worked on, so their buttons stay usable. In the
  // row itself the button at work shows its busy label and the other is disabled.
  const busy = work.busy?.id === account.id ? work.busy.what : undefined;
  return (
    <ConnectionRow
      title={name}
      isPrimary={account.isPrimary}
      status={status}
      tone={works ? 'good' : 'bad'}
    >
      {extra && (
        <Button
          size="sm"
          variant="ghost"
          busy={busy === 'extra' && extra.busyLabel}
          disabled={busy === 'disconnect'}
          onClick={extra.run}
        >
          {extra.label}
        </Button>
      )}
      {!works && (
        <Button
          size="sm"
          variant="primary"
          busy={props.isConnecting && 'Waiting…'}
          onClick={() => props.onConnect(account)}
        >
          Reconnect
        </Button>
      )}
      <Button
        size="sm"
        busy={busy === 'disconnect' && 'Working…'}
        disabled={busy === 'extra'}
        onClick={() => onLeave(account)}
      >
        {props.leaveLabel?.(account) ?? 'Disconnect'}
      </Button>
    </ConnectionRow>
  );
}

/** What is being done with one of the accounts, and what came of it. */
export function useAccountWork(queryKey: readonly string[]) {
  const queries = useQueryClient();
  const { report, tell, fail, settle, clear } = useReport();
  // Names the account and the kind of work together, because a row has two buttons that can be
  // busy.
  const [busy, setBusy] = useState<{ id: string; what: 'extra' | 'disconnect' } | null>(null);

  /** `work` answers what to tell once it is done. */
  const run = async (
    account: Account,
    what: 'extra' | 'disconnect',
    work: () => Promise<string>,
    failure: string,
    notDone: string,
  ) => {
    // Marks the row and clears the last report before the work begins, so an old message doesn't
    // stand beside the new attempt.
    setBusy({ id: account.id, what });
    clear();
    try {
      // The message is told only once the work is done; if it throws, the catch below reports the
      // failure instead.
      tell(await work());
      settle(notDone);
    } catch (error) {
      // Trying again repeats the whole run with the same arguments, so the busy mark, the report
      // and the fresh reading of the accounts come with it.
      const again = () => run(account, what, work, failure, notDone);
      fail(error, failure, { notDone, again });
    }
    // Reached after success and failure alike, as the catch swallows the error. The buttons are
    // free again before the accounts are read anew.
    setBusy(null);
    // Done after a failure, too, since the work may have changed something before it broke off.
    // `run` resolves after the refetch of the accounts on screen.
    await queries.invalidateQueries({ queryKey });
  };
  return { busy, run, report, tell, fail, clear };
}
