import { useQuery, useQueryClient } from '@tanstack/react-query';
import { useEffect, useState } from 'react';
import type { WhatsAppStatus } from '../../../bridge/connections';
import { FAILURES } from '../../../bridge/shared/failures';
import { Button, ConfirmDialog } from '../../ui';
import { ReportBanner, useReport } from '../use-report';
import {
  ConnectionCard,
  ConnectionList,
  ConnectionRow,
  Loaded,
  NothingConnected,
} from './connection-card';
import { WhatsAppDialog } from './whatsapp-dialog';
import { type LoginPhase, WhatsAppLogin } from './whatsapp-login';

const WHATSAPP_KEY = ['connections', 'whatsapp'];
const POLL_MS = 30_000;
/** While the agent can't be asked, which is soon over after a start. */
const RETRY_MS = 3_000;

export function WhatsAppSection() {
  const status = useQuery({
    queryKey: WHATSAPP_KEY,
    queryFn: readStatus,
    refetchInterval: ({ state }) => (state.status === 'error' ? RETRY_MS : POLL_MS),
  });
  const { phase, login } = useLogin();
  const { report, fail, settle, clear } = useReport();
  const [isLeaving, setIsLeaving] = useState(false);

  const connect = () => {
    clear();
    void login.start();
  };
  const disconnect = async () => {
    setIsLeaving(false);
    clear();
    const answer = await window.api.whatsapp.disconnect().catch(() => null);
    const notDone = 'WhatsApp is still connected.';
    if (!answer?.success)
      return fail(answer?.error, 'Failed to disconnect WhatsApp', { notDone, again: disconnect });
    settle(notDone);
    await status.refetch();
  };

  return (
    <ConnectionCard
      id="whatsapp"
      brand="whatsapp"
      title="WhatsApp"
      text="Messages and conversations"
    >
      <ReportBanner report={report} />
      <Loaded query={status} label="Loading WhatsApp…">
        {(now) =>
          now.linked ? (
            <ConnectionList>
              <LinkedPhone status={now} onDisconnect={() => setIsLeaving(true)} />
            </ConnectionList>
          ) : (
            <NothingConnected
              title="WhatsApp Not Connected"
              text="Connect to let your AI assistant receive and reply to WhatsApp messages"
            >
              <Button size="sm" variant="primary" onClick={connect}>
                Connect WhatsApp
              </Button>
            </NothingConnected>
          )
        }
      </Loaded>
      <WhatsAppDialog
        phase={phase}
        onRetry={() => void login.start()}
        onClose={() => {
          if (phase.name === 'error') fail(phase.why);
          login.cancel();
        }}
      />
      <ConfirmDialog
        open={isLeaving}
        title="Disconnect WhatsApp"
        confirmLabel="Disconnect"
        danger
        onCancel={() => setIsLeaving(false)}
        onConfirm={() => void disconnect()}
      >
        This will unlink your WhatsApp. Your AI assistant will stop receiving WhatsApp messages.
      </ConfirmDialog>
    </ConnectionCard>
  );
}

function LinkedPhone({
  status,
  onDisconnect,
}: {
  status: WhatsAppStatus;
  onDisconnect: () => void;
}) {
  const { connected, running, phoneNumber, lastError } = status;
  return (
    <ConnectionRow
      title={phoneNumber ?? 'Phone linked'}
      status={connected ? 'Connected' : running ? 'Reconnecting…' : 'Disconnected'}
      tone={connected ? 'good' : 'busy'}
      problem={connected ? null : lastError}
    >
      <Button size="sm" onClick={onDisconnect}>
        Disconnect
      </Button>
    </ConnectionRow>
  );
}

/** An agent that can't be asked is a failed load: what it last said stays on show. */
async function readStatus(): Promise<WhatsAppStatus> {
  const status = await window.api.whatsapp.getStatus();
  if (!status.known) throw new Error(status.lastError ?? FAILURES.gatewayAway);
  return status;
}

function useLogin() {
  const queries = useQueryClient();
  const [phase, setPhase] = useState<LoginPhase>({ name: 'idle' });
  const [login] = useState(
    () =>
      new WhatsAppLogin(window.api.whatsapp, setPhase, () => {
        void queries.invalidateQueries({ queryKey: WHATSAPP_KEY });
      }),
  );
  useEffect(() => () => login.cancel(), [login]);
  return { phase, login };
}
