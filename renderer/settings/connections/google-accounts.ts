import { z } from 'zod';
import {
  disconnectCalendar,
  disconnectGmail,
  getAllCalendarConnections,
  getAllGmailConnections,
  setPrimaryCalendar,
  setPrimaryGmail,
} from '../../app/rest';
import { flag, optionalList, reader, text } from '../../app/tolerant';
import type { Service } from './accounts-section';

export type GoogleService = 'gmail' | 'calendar';

/** A Google account that is connected for one of the services. */
export interface GoogleAccount {
  id: string;
  email: string;
  isExpired: boolean;
  needsRefresh: boolean;
  isPrimary: boolean;
  canSend: boolean;
}

const account = z
  .object({
    id: z.coerce.string(),
    gmail_email: text,
    email: text,
    token_status: text,
    needs_refresh: flag,
    is_primary: flag,
    is_connected: flag,
  })
  .transform(
    (row): GoogleAccount => ({
      id: row.id,
      email: row.gmail_email || row.email || 'Google account',
      isExpired: row.token_status === 'expired',
      needsRefresh: row.needs_refresh,
      isPrimary: row.is_primary,
      canSend:
        row.token_status !== 'expired' &&
        !row.needs_refresh &&
        (row.is_connected || ['valid', 'active'].includes(row.token_status)),
    }),
  );
const read = reader(
  z
    .object({ connections: optionalList(account) })
    .nullish()
    .transform((answer) => answer?.connections ?? []),
);

export const isUsable = ({ isExpired, needsRefresh }: GoogleAccount): boolean =>
  !isExpired && !needsRefresh;

interface Kind extends Service {
  load: (shown: GoogleAccount[] | undefined) => Promise<GoogleAccount[]>;
  disconnect: (id: string) => Promise<unknown>;
  makePrimary: (id: string) => Promise<unknown>;
}

/** Where the two services differ. */
export const GOOGLE: Record<GoogleService, Kind> = {
  gmail: {
    id: 'gmail',
    brand: 'gmail',
    title: 'Gmail',
    text: 'Send emails and campaigns',
    loading: 'Loading Gmail…',
    empty: {
      title: 'No Gmail accounts connected',
      text: 'Connect Gmail to send email campaigns',
      action: 'Connect Gmail',
    },
    disconnectTitle: 'Disconnect Gmail',
    load: async (shown) => withPrimary(read(await getAllGmailConnections()), shown),
    disconnect: disconnectGmail,
    makePrimary: setPrimaryGmail,
  },
  calendar: {
    id: 'calendar',
    brand: 'google-calendar',
    title: 'Google Calendar',
    text: 'Events and meetings',
    loading: 'Loading Calendar…',
    empty: {
      title: 'No calendar accounts connected',
      text: 'Connect Google Calendar to sync your events',
      action: 'Connect Calendar',
    },
    disconnectTitle: 'Disconnect Calendar',
    load: async () => read(await getAllCalendarConnections()),
    disconnect: disconnectCalendar,
    makePrimary: setPrimaryCalendar,
  },
};

/**
 * Mails always leave from one account. When the backend names none, it shows as the one that was
 * primary before, else as the first that works.
 */
export function withPrimary(accounts: GoogleAccount[], shown: GoogleAccount[] = []) {
  if (accounts.some(({ isPrimary }) => isPrimary)) return accounts;
  const before = shown.find(({ isPrimary }) => isPrimary)?.id;
  const primary =
    accounts.find((account) => account.id === before && isUsable(account)) ??
    accounts.find(isUsable) ??
    accounts[0];
  return accounts.map((account) => ({ ...account, isPrimary: account === primary }));
}
