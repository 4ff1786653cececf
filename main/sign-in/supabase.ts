import {
  type AuthError,
  createClient,
  isAuthApiError,
  isAuthError,
  isAuthRetryableFetchError,
  isAuthSessionMissingError,
  type Session,
  type SupabaseClient,
} from '@supabase/supabase-js';
import { WebSocket } from 'ws';
import { messageOf } from '../../bridge/shared/message-of';

const REQUEST_LIMIT_MS = 15_000;

/**
 * A client for one sign-in. It keeps its session in memory only, and renews it by itself once
 * `startAutoRefresh` was called. With "pkce", what comes back from the browser is worth nothing
 * to anyone but the client that asked for it.
 */
export function connect(
  url: string,
  anonKey: string,
  flowType: 'implicit' | 'pkce' = 'implicit',
): SupabaseClient {
  return createClient(url, anonKey, {
    auth: {
      persistSession: false,
      autoRefreshToken: false,
      detectSessionInUrl: false,
      flowType,
    },
    // Never used here, but the client refuses to be made where the runtime has no WebSocket.
    realtime: { transport: WebSocket as never },
    global: { fetch: fetchAsUser },
  });

  /**
   * Without a session (a renewal failed) the client asks the tables with the anonymous key. The
   * service then finds no rows, as if the user had no profile yet: such requests are refused here.
   */
  async function fetchAsUser(input: RequestInfo | URL, init?: RequestInit): Promise<Response> {
    const isTable = String(input).startsWith(`${url}/rest/v1/`);
    const isAnonymous = new Headers(init?.headers).get('authorization') === `Bearer ${anonKey}`;
    return isTable && isAnonymous
      ? Response.json({ message: 'Not authenticated' }, { status: 401 })
      : fetchWithLimit(input, init);
  }
}

/** A network that swallows requests must not hold a sign-in for minutes. */
function fetchWithLimit(input: RequestInfo | URL, init?: RequestInit): Promise<Response> {
  const abort = new AbortController();
  // It also ends an answer that stops half-way, so it stays when the answer has begun.
  setTimeout(() => abort.abort(), REQUEST_LIMIT_MS).unref();
  init?.signal?.addEventListener('abort', () => abort.abort());
  return fetch(input, { ...init, signal: abort.signal });
}

/** Whether the service itself turned the tokens down, not the network, a limit or a breakdown. */
export function isRejection(error: AuthError): boolean {
  if (isAuthSessionMissingError(error) || error.name === 'AuthInvalidJwtError') return true;
  const status = error.status ?? 0;
  return isAuthApiError(error) && status >= 400 && status < 500 && status !== 408 && status !== 429;
}

/** Why a sign-in failed: in the service's own words, if it was the service that answered. */
export function reasonOf(error: unknown): string {
  const isConnection = isAuthRetryableFetchError(error) || isNoAuthAnswer(error);
  return isConnection
    ? 'Tindral can’t be reached. Check your internet connection and try again.'
    : messageOf(error);
}

/** What a hotel's sign-in page or a broken proxy sends instead. */
function isNoAuthAnswer(error: unknown): boolean {
  return isAuthError(error) && error.name === 'AuthUnknownError';
}

export interface SessionReply {
  session: Session | null;
  error: AuthError | null;
}

/** Takes up a sign-in whose tokens are still good. */
export async function resume(
  client: SupabaseClient,
  tokens: { access_token: string; refresh_token: string },
): Promise<SessionReply> {
  const { data, error } = await client.auth.setSession(tokens);
  return { session: data.session, error };
}

/** Gets new tokens with one request, whatever the client has been doing by itself. */
export async function renew(
  client: SupabaseClient,
  tokens: { access_token: string; refresh_token: string },
): Promise<SessionReply> {
  // Near its end the client renews the session it holds before it answers. Asking for a refresh
  // then would spend the refresh token a second time, which the service takes for a theft.
  const held = await client.auth.getSession();
  const session = held.data.session;
  if (held.error) return { session: null, error: held.error };
  if (session && session.access_token !== tokens.access_token) return { session, error: null };
  const { data, error } = await client.auth.refreshSession(
    session ? undefined : { refresh_token: tokens.refresh_token },
  );
  return { session: data.session, error };
}
