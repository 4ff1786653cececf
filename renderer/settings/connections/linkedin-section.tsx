import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import {
  disconnectLinkedIn,
  getAllLinkedInConnections,
  validateLinkedInToken,
} from '../../app/rest';
import { Button, ConfirmDialog } from '../../ui';
import { ReportBanner, useReport } from '../use-report';
import {
  ConnectionCard,
  ConnectionList,
  ConnectionRow,
  Loaded,
  NothingConnected,
} from './connection-card';
import { type LinkedInAccount, readLinkedInAccounts } from './linkedin-accounts';
import { LINKEDIN_KEY, LinkedInDialog } from './linkedin-dialog';

const STATUS: Record<LinkedInAccount['status'], string> = {
  connected: 'Connected',
  expiring: 'Needs re-auth',
  expired: 'Token expired',
  inactive: 'Disconnected',
};
const INVALID = 'Unable to validate connection. Please try reconnecting your account.';

type Busy = { id: string; action: 'validate' | 'disconnect' };

export function LinkedInSection() {
  const { accounts, validate, disconnect, busy, report } = useLinkedInSection();
  /** Whose sign-in is open: "" for a new account. */
  const [connecting, setConnecting] = useState<string | null>(null);
  const [leaving, setLeaving] = useState<LinkedInAccount | null>(null);

  return (
    <ConnectionCard
      id="linkedin"
      brand="linkedin"
      title="LinkedIn"
      text="Connections and outreach"
      action={
        <Button size="sm" onClick={() => setConnecting('')}>
          Add Account
        </Button>
      }
    >
      <ReportBanner report={report} />
      <Loaded query={accounts} label="Loading LinkedIn…">
        {(list) =>
          list.length === 0 ? (
            <NothingConnected
              title="No LinkedIn Connected"
              text="Connect for connection requests and messages"
            >
              <Button size="sm" variant="primary" onClick={() => setConnecting('')}>
                Connect LinkedIn
              </Button>
            </NothingConnected>
          ) : (
            <ConnectionList>
              {list.map((account) => (
                <LinkedInRow
                  key={account.id}
                  account={account}
                  busy={busy?.id === account.id ? busy.action : undefined}
                  onReconnect={() => setConnecting(account.email)}
                  onValidate={() => void validate(account)}
                  onDisconnect={() => setLeaving(account)}
                />
              ))}
            </ConnectionList>
          )
        }
      </Loaded>
      <LinkedInDialog
        open={connecting !== null}
        email={connecting ?? ''}
        onClose={() => setConnecting(null)}
        onConnected={() => void accounts.refetch()}
      />
      <ConfirmDialog
        open={leaving !== null}
        title="Disconnect LinkedIn"
        confirmLabel="Disconnect"
        danger
        onCancel={() => setLeaving(null)}
        onConfirm={() => {
          setLeaving(null);
          if (leaving) void disconnect(leaving);
        }}
      >
        Disconnect {leaving?.name}?
      </ConfirmDialog>
    </ConnectionCard>
  );
}

interface RowProps {
  account: LinkedInAccount;
  busy: Busy['action'] | undefined;
  onReconnect: () => void;
  onValidate: () => void;
  onDisconnect: () => void;
}

function LinkedInRow({ account, busy, onReconnect, onValidate, onDisconnect }: RowProps) {
  const { name, status, isPrimary } = account;
  const isConnected = status === 'connected';
  return (
    <ConnectionRow
      title={name}
      isPrimary={isPrimary}
      status={STATUS[status]}
      tone={isConnected ? 'good' : 'bad'}
    >
      {isConnected ? (
        <Button
          size="sm"
          variant="ghost"
          busy={busy === 'validate' && 'Checking…'}
          disabled={busy === 'disconnect'}
          onClick={onValidate}
        >
          Validate
        </Button>
      ) : (
        <Button size="sm" variant="primary" onClick={onReconnect}>
          Reconnect
        </Button>
      )}
      <Button
        size="sm"
        busy={busy === 'disconnect' && 'Working…'}
        disabled={busy === 'validate'}
        onClick={onDisconnect}
      >
        {isConnected || status === 'expiring' ? 'Disconnect' : 'Remove'}
      </Button>
    </ConnectionRow>
  );
}

function useLinkedInSection() {
  const accounts = useQuery({
    queryKey: LINKEDIN_KEY,
    queryFn: async () => readLinkedInAccounts(await getAllLinkedInConnections()),
  });
  const { report, tell, fail, clear } = useReport();
  const [busy, setBusy] = useState<Busy | null>(null);

  const validate = async ({ id }: LinkedInAccount) => {
    setBusy({ id, action: 'validate' });
    clear();
    try {
      const answer = (await validateLinkedInToken(id)) as { valid?: boolean } | null;
      if (answer?.valid) tell('Token is valid ✓');
      else fail(INVALID);
      void accounts.refetch();
    } catch {
      fail(INVALID);
    }
    setBusy(null);
  };

  const disconnect = async ({ id, name }: LinkedInAccount) => {
    setBusy({ id, action: 'disconnect' });
    clear();
    try {
      await disconnectLinkedIn(id);
      tell(`${name} disconnected`);
      await accounts.refetch();
    } catch (error) {
      fail(error, 'Failed to disconnect');
    }
    setBusy(null);
  };

  return { accounts, validate, disconnect, busy, report };
}
