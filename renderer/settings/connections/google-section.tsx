import { useEffect, useEffectEvent } from 'react';
import { AccountsSection, useAccountWork } from './accounts-section';
import { GOOGLE, type GoogleAccount, type GoogleService, isUsable } from './google-accounts';
import { useGoogleAccounts } from './use-connected-services';
import { googleAccountsKey, useGoogleConsent } from './use-google-consent';

export const GmailSection = () => <GoogleSection service="gmail" />;
export const GoogleCalendarSection = () => <GoogleSection service="calendar" />;

function GoogleSection({ service }: { service: GoogleService }) {
  const kind = GOOGLE[service];
  const accounts = useGoogleAccounts(service);
  const work = useAccountWork(googleAccountsKey(service));
  const consent = useGoogleConsent(service);

  const { outcome } = consent;
  const announce = useEffectEvent(() => {
    const name = service === 'gmail' ? 'Gmail' : 'Calendar';
    if (outcome?.kind === 'failed') work.fail(outcome.error);
    if (outcome?.kind === 'cancelled')
      work.tell(`${name} sign-in was cancelled — please try again`, 'info');
  });
  useEffect(() => {
    if (outcome) announce();
  }, [outcome]);

  const disconnect = (account: GoogleAccount) =>
    work.run(
      account,
      'disconnect',
      async () => {
        await kind.disconnect(account.id);
        const others = accounts.data?.filter(({ id }) => id !== account.id) ?? [];
        const heir = others.find(isUsable) ?? others.find(({ isExpired }) => !isExpired);
        // The next load shows whom the backend has chosen, should this fail.
        if (account.isPrimary && heir) await kind.makePrimary(heir.id).catch(() => {});
        return `${account.email} disconnected`;
      },
      'Failed to disconnect',
      `${account.email} is still connected to ${kind.title}.`,
    );
  const makePrimary = (account: GoogleAccount) =>
    work.run(
      account,
      'extra',
      async () => {
        await kind.makePrimary(account.id);
        return `${account.email} set as primary`;
      },
      'Failed to update',
      `${account.email} did not become your primary account for ${kind.title}.`,
    );

  return (
    <AccountsSection
      service={kind}
      query={accounts}
      work={work}
      describe={(account) => ({
        name: account.email,
        status: isUsable(account) ? 'Connected' : account.isExpired ? 'Expired' : 'Needs re-auth',
        works: isUsable(account),
      })}
      extra={(account) =>
        account.isPrimary
          ? undefined
          : {
              label: 'Make Primary',
              busyLabel: 'Working…',
              run: () => void makePrimary(account),
            }
      }
      isConnecting={consent.isPending}
      onConnect={() => {
        work.clear();
        consent.connect();
      }}
      disconnectText={({ email }) =>
        `Disconnect ${email}? If this is your primary account, the next active account will be promoted.`
      }
      onDisconnect={(account) => void disconnect(account)}
    />
  );
}
