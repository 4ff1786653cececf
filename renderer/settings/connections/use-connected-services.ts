import { useQuery, useQueryClient } from '@tanstack/react-query';
import { getAllLinkedInConnections } from '../../app/rest';
import { GOOGLE, type GoogleAccount, type GoogleService, isUsable } from './google-accounts';
import { readLinkedInAccounts } from './linkedin-accounts';
import { googleAccountsKey } from './use-google-consent';

export const LINKEDIN_KEY = ['connections', 'linkedin'] as const;

interface Options {
  enabled?: boolean;
  staleTime?: number;
}

export function useLinkedInAccounts(options: Options = {}) {
  return useQuery({
    ...options,
    queryKey: LINKEDIN_KEY,
    queryFn: async () => readLinkedInAccounts(await getAllLinkedInConnections()),
  });
}

export function useGoogleAccounts(service: GoogleService, options: Options = {}) {
  const queries = useQueryClient();
  const queryKey = googleAccountsKey(service);
  return useQuery({
    ...options,
    queryKey,
    queryFn: () => GOOGLE[service].load(queries.getQueryData<GoogleAccount[]>(queryKey)),
  });
}

/** For which services the user has an account that works; undefined while that isn't known. */
export function useConnectedServices(options?: Options) {
  const linkedIn = useLinkedInAccounts(options);
  const gmail = useGoogleAccounts('gmail', options);
  const calendar = useGoogleAccounts('calendar', options);
  return {
    linkedin: known(linkedIn)?.some(({ canSend }) => canSend),
    gmail: known(gmail)?.some(({ canSend }) => canSend),
    calendar: known(calendar)?.some(isUsable),
  };
}

/** What was known before a failure may hold no more. */
const known = <Data>({ data, isError }: { data: Data | undefined; isError: boolean }) =>
  isError ? undefined : data;
