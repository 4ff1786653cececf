import { useState } from 'react';
import { disconnectLinkedIn, validateLinkedInToken } from '../../app/rest';
import { AccountsSection, type Service, useAccountWork } from './accounts-section';
import { type LinkedInAccount, readValidity } from './linkedin-accounts';
import { LinkedInDialog } from './linkedin-dialog';
import { LINKEDIN_KEY, useLinkedInAccounts } from './use-connected-services';

const LINKEDIN: Service = {
  id: 'linkedin',
  brand: 'linkedin',
  title: 'LinkedIn',
  text: 'Connections and outreach',
  loading: 'Loading LinkedIn…',
  empty: {
    title: 'No LinkedIn Connected',
    text: 'Connect for connection requests and messages',
    action: 'Connect LinkedIn',
  },
  disconnectTitle: 'Disconnect LinkedIn',
};
const STATUS: Record<LinkedInAccount['status'], string> = {
  connected: 'Connected',
  expiring: 'Needs re-auth',
  expired: 'Token expired',
  inactive: 'Disconnected',
};
const INVALID = 'Unable to validate connection. Please try reconnecting your account.';

export function LinkedInSection() {
  const accounts = useLinkedInAccounts();
  const work = useAccountWork(LINKEDIN_KEY);
  /** Whose sign-in is open: "" for a new account. */
  const [connecting, setConnecting] = useState<string | null>(null);

  const validate = (account: LinkedInAccount) =>
    work.run(
      account,
      'extra',
      async () => {
        const isValid = await validateLinkedInToken(account.id).then(readValidity, () => false);
        if (!isValid) throw new Error(INVALID);
        return 'Token is valid ✓';
      },
      INVALID,
      `${account.name} could not be validated.`,
    );
  const disconnect = (account: LinkedInAccount) =>
    work.run(
      account,
      'disconnect',
      async () => {
        await disconnectLinkedIn(account.id);
        return `${account.name} disconnected`;
      },
      'Failed to disconnect',
      `${account.name} is still connected to LinkedIn.`,
    );

  return (
    <AccountsSection
      service={LINKEDIN}
      query={accounts}
      work={work}
      describe={({ name, status }) => ({
        name,
        status: STATUS[status],
        works: status === 'connected',
      })}
      leaveLabel={({ status }) =>
        status === 'expired' || status === 'inactive' ? 'Remove' : 'Disconnect'
      }
      extra={(account) => ({
        label: 'Validate',
        busyLabel: 'Checking…',
        run: () => void validate(account),
      })}
      onConnect={(account) => setConnecting(account?.email ?? '')}
      disconnectText={({ name }) => `Disconnect ${name}?`}
      onDisconnect={(account) => void disconnect(account)}
    >
      <LinkedInDialog
        open={connecting !== null}
        email={connecting ?? ''}
        onClose={() => setConnecting(null)}
        onConnected={() => void accounts.refetch()}
      />
    </AccountsSection>
  );
}
