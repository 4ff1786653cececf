/*
 * Offers the user's Google connections for mail and calendar. One function builds the routes for
 * both services, and only the path, the name of the primary operation and the id parameter differ.
 * The state is kept by the accounts module, and connecting begins with a consent address that the
 * client is given to open.
 */
import {
  disconnectGoogle,
  type GoogleService,
  googleAccounts,
  isUsable,
  makeGooglePrimary,
} from '../google-accounts';
import { consentAddress } from '../google-consent';
import { type BackendRoute, Refusal } from './route';

/** The same five operations for both services, under the addresses that each has for them. */
export const googleRoutes: BackendRoute[] = [
  ...connectionRoutes('gmail', '/gmail', 'set-primary-email', 'gmail_token_id'),
  ...connectionRoutes('calendar', '/google/calendar', 'set-primary', 'connection_id'),
  {
    method: 'GET',
    pattern: '/google/calendar/connection-status',
    // One usable account is enough; the others may have stopped working.
    handler: ({ store, userId }) => ({
      is_connected: googleAccounts(store, userId, 'calendar').some(isUsable),
    }),
  },
];

function connectionRoutes(
  service: GoogleService,
  base: string,
  setPrimary: string,
  idName: string,
): BackendRoute[] {
  // The account functions report whether they found the connection; false becomes a 404 here, and
  // success has no body.
  const known = (found: boolean) => {
    if (!found) throw new Refusal(404, 'There is no such connection');
  };
  return [
    {
      method: 'GET',
      pattern: `${base}/connections`,
      // Mail clients get the address as gmail_email, calendar clients as email; the other fields
      // pass through unchanged.
      handler: ({ store, userId }) => ({
        connections: googleAccounts(store, userId, service).map(({ email, ...account }) => ({
          ...account,
          ...(service === 'gmail' ? { gmail_email: email } : { email }),
        })),
      }),
    },
    {
      method: 'GET',
      pattern: `${base}/auth-url`,
      // Built from the request's own Host header, so the consent page opens under the host and
      // port that the client already reaches.
      handler: ({ userId, request, query }) => ({
        auth_url: consentAddress(`http://${request.headers.host}`, {
          userId,
          service,
          canWrite: query.get('upgrade_scope') === 'true',
        }),
      }),
    },
    {
      method: 'DELETE',
      pattern: `${base}/disconnect/:id`,
      handler: ({ store, userId, params }) =>
        known(disconnectGoogle(store, userId, service, params.id!)),
    },
    {
      method: 'POST',
      pattern: `${base}/${setPrimary}`,
      // Here the id comes from the query under the service's own parameter name, whereas
      // disconnecting takes it from the path.
      handler: ({ store, userId, query }) =>
        known(makeGooglePrimary(store, userId, service, query.get(idName) ?? '')),
    },
  ];
}
