/*
 * Builds the requests for Gmail connections, with the id encoded for the path or the query it goes
 * into.
 */
import { call, segment } from './call';

export const getAllGmailConnections = () => call('GET', '/gmail/connections');

export const disconnectGmail = (id: string) => call('DELETE', `/gmail/disconnect/${segment(id)}`);

export const setPrimaryGmail = (id: string) =>
  call('POST', `/gmail/set-primary-email?gmail_token_id=${encodeURIComponent(id)}`);
