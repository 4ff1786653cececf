import { useQuery } from '@tanstack/react-query';
import { getAllLinkedInConnections } from '../../app/rest';
import { GOOGLE, type GoogleService, isUsable } from './google-accounts';
import { readLinkedInAccounts } from './linkedin-accounts';
import { LINKEDIN_KEY } from './linkedin-dialog';
import { googleAccountsKey } from './use-google-consent';

/** For which services the user has an account that works. Unknown counts as none. */
export function useConnectedServices() {
  const linkedIn = useQuery({
    queryKey: LINKEDIN_KEY,
    queryFn: async () => readLinkedInAccounts(await getAllLinkedInConnections()),
  });
  return {
    linkedin: linkedIn.data?.some(({ status }) => status === 'connected') ?? false,
    gmail: useHasGoogleAccount('gmail'),
    calendar: useHasGoogleAccount('calendar'),
  };
}

function useHasGoogleAccount(service: GoogleService): boolean {
  const accounts = useQuery({
    queryKey: googleAccountsKey(service),
    queryFn: () => GOOGLE[service].load(undefined),
  });
  return accounts.data?.some(isUsable) ?? false;
}
