import { useQuery, useQueryClient } from '@tanstack/react-query';
import { useEffect, useEffectEvent, useState } from 'react';
import { Button, ConfirmDialog } from '../../ui';
import { ReportBanner, useReport } from '../use-report';
import {
  ConnectionCard,
  ConnectionList,
  ConnectionRow,
  Loaded,
  NothingConnected,
} from './connection-card';
import { GOOGLE, type GoogleAccount, type GoogleService, isUsable } from './google-accounts';
import { googleAccountsKey, useGoogleConsent } from './use-google-consent';

export const GmailSection = () => <GoogleSection service="gmail" />;
export const GoogleCalendarSection = () => <GoogleSection service="calendar" />;

function GoogleSection({ service }: { service: GoogleService }) {
  const kind = GOOGLE[service];
  const { accounts, disconnect, makePrimary, busyId, report, ...consent } =
    useGoogleSection(service);
  const [leaving, setLeaving] = useState<GoogleAccount | null>(null);

  return (
    <ConnectionCard
      id={service}
      brand={kind.brand}
      title={kind.title}
      text={kind.text}
      action={
        <Button size="sm" busy={consent.isPending && 'Waiting…'} onClick={consent.connect}>
          Add Account
        </Button>
      }
    >
      <ReportBanner report={report} />
      <Loaded query={accounts} label={kind.loading}>
        {(list) =>
          list.length === 0 ? (
            <NothingConnected title={kind.empty.title} text={kind.empty.text}>
              <Button
                size="sm"
                variant="primary"
                busy={consent.isPending && 'Waiting…'}
                onClick={consent.connect}
              >
                {kind.empty.action}
              </Button>
            </NothingConnected>
          ) : (
            <ConnectionList>
              {list.map((account) => (
                <AccountRow
                  key={account.id}
                  account={account}
                  isBusy={busyId === account.id}
                  isConnecting={consent.isPending}
                  onReconnect={consent.connect}
                  onMakePrimary={() => void makePrimary(account)}
                  onDisconnect={() => setLeaving(account)}
                />
              ))}
            </ConnectionList>
          )
        }
      </Loaded>
      <ConfirmDialog
        open={leaving !== null}
        title={kind.disconnectTitle}
        confirmLabel="Disconnect"
        danger
        onCancel={() => setLeaving(null)}
        onConfirm={() => {
          setLeaving(null);
          if (leaving) void disconnect(leaving);
        }}
      >
        Disconnect {leaving?.email}? If this is your primary account, the next active account will
        be promoted.
      </ConfirmDialog>
    </ConnectionCard>
  );
}

interface RowProps {
  account: GoogleAccount;
  isBusy: boolean;
  isConnecting: boolean;
  onReconnect: () => void;
  onMakePrimary: () => void;
  onDisconnect: () => void;
}

function AccountRow({ account, isBusy, isConnecting, ...on }: RowProps) {
  const { email, isPrimary, isExpired } = account;
  const works = isUsable(account);
  const status = works ? 'Connected' : isExpired ? 'Expired' : 'Needs re-auth';
  return (
    <ConnectionRow
      title={email}
      isPrimary={isPrimary}
      status={status}
      tone={works ? 'good' : 'bad'}
    >
      {works ? (
        <>
          {!isPrimary && (
            <Button size="sm" variant="ghost" disabled={isBusy} onClick={on.onMakePrimary}>
              Make Primary
            </Button>
          )}
          <Button size="sm" busy={isBusy && 'Working…'} onClick={on.onDisconnect}>
            Disconnect
          </Button>
        </>
      ) : (
        <Button
          size="sm"
          variant="danger"
          busy={isConnecting && 'Waiting…'}
          onClick={on.onReconnect}
        >
          Reconnect
        </Button>
      )}
    </ConnectionRow>
  );
}

function useGoogleSection(service: GoogleService) {
  const kind = GOOGLE[service];
  const queries = useQueryClient();
  const queryKey = googleAccountsKey(service);
  const accounts = useQuery({
    queryKey,
    queryFn: () => kind.load(queries.getQueryData(queryKey)),
  });
  const { report, tell, fail, clear } = useReport();
  const [busyId, setBusyId] = useState<string | null>(null);
  const consent = useGoogleConsent(service);

  const { outcome } = consent;
  const announce = useEffectEvent(() => {
    const name = service === 'gmail' ? 'Gmail' : 'Calendar';
    if (outcome?.kind === 'failed') fail(outcome.error);
    if (outcome?.kind === 'cancelled')
      tell(`${name} sign-in was cancelled — please try again`, 'info');
  });
  useEffect(() => {
    if (outcome) announce();
  }, [outcome]);

  const change = async (account: GoogleAccount, work: () => Promise<string>, failure: string) => {
    setBusyId(account.id);
    clear();
    try {
      tell(await work());
    } catch (error) {
      fail(error, failure);
    }
    setBusyId(null);
    await queries.invalidateQueries({ queryKey });
  };

  const disconnect = (account: GoogleAccount) =>
    change(
      account,
      async () => {
        await kind.disconnect(account.id);
        const others = accounts.data?.filter(({ id }) => id !== account.id) ?? [];
        const heir = others.find(isUsable) ?? others.find(({ isExpired }) => !isExpired);
        // The next load shows whom the backend has chosen, should this fail.
        if (account.isPrimary && heir) await kind.makePrimary(heir.id).catch(() => {});
        return `${account.email} disconnected`;
      },
      'Failed to disconnect',
    );

  const makePrimary = (account: GoogleAccount) =>
    change(
      account,
      async () => {
        await kind.makePrimary(account.id);
        return `${account.email} set as primary`;
      },
      'Failed to update',
    );

  const connect = () => {
    clear();
    consent.connect();
  };
  return { accounts, disconnect, makePrimary, busyId, report, ...consent, connect };
}
