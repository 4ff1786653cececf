import type { Session, SupabaseClient } from '@supabase/supabase-js';
import { messageOf } from '../../bridge/shared/message-of';
import { within } from '../../bridge/shared/within';
import { Subscribers } from '../shell/subscribers';
import { createSessionStore, type SessionStore } from './session-store';
import { connect, isRejection, renew, resume, type SessionReply } from './supabase';

const SESSION_EXPIRY_BUFFER = 60;
const KEEP_WARM_MS = 60_000;
/** How long a caller waits for the network; what it waited for goes on. */
const NETWORK_LIMIT_MS = 8_000;
/** Signed out here already: telling the service is worth only a short wait. */
const SIGN_OUT_LIMIT_MS = 3_000;
const RETRY_MS = 5_000;

export interface KeeperOptions {
  store?: SessionStore;
  retryMs?: number;
}

/**
 * Holds the present session, stores it, restores it and keeps it fresh. Each sign-in has a Supabase
 * client of its own, which is dropped when it ends: what that client still answers afterwards
 * belongs to nobody.
 */
export class SessionKeeper {
  protected supabase: SupabaseClient;
  private session: Session | null = null;
  private readonly store: SessionStore;
  private readonly retryMs: number;
  private readonly tokenRefreshed = new Subscribers<[token: string]>('Token refresh');
  private readonly ended = new Subscribers<[wasRefused: boolean]>('Sign-in end');
  private readonly restored = new Subscribers<[session: Session | null]>('Restore');
  private refreshInterval: ReturnType<typeof setInterval> | undefined;
  private retryTimer: ReturnType<typeof setTimeout> | undefined;
  private restoring: Promise<Session | null> | null = null;
  private refreshInFlight: Promise<string | null> | null = null;
  private refreshInFlightIsForce = false;
  private heldUp = false;
  private refused = false;

  constructor(
    private readonly url: string,
    private readonly anonKey: string,
    { store = createSessionStore(), retryMs = RETRY_MS }: KeeperOptions = {},
  ) {
    this.store = store;
    this.retryMs = retryMs;
    this.supabase = this.follow(this.connect());
    this.startPeriodicRefresh();
  }

  /** For reading tables as the signed-in user. Ask anew each time: it changes with the sign-in. */
  getSupabase(): SupabaseClient {
    return this.supabase;
  }

  onTokenRefresh(callback: (token: string) => void): () => void {
    return this.tokenRefreshed.add(callback);
  }

  /** Hears that the sign-in that was in use is over: by the user's wish, or refused. */
  onEnded(callback: (wasRefused: boolean) => void): () => void {
    return this.ended.add(callback);
  }

  /** Hears that the sign-in that was in use is refused; never of network errors. */
  onAuthFailure(callback: () => void): () => void {
    return this.onEnded((wasRefused) => wasRefused && callback());
  }

  /**
   * Hears how a restore ended that the network had held up: with a session, or with none when the
   * service refused it.
   */
  onRestored(callback: (session: Session | null) => void): () => void {
    return this.restored.add(callback);
  }

  /** Whether the network keeps the sign-in from being taken up or renewed. */
  isUnreachable(): boolean {
    return this.heldUp;
  }

  /** Whether a sign-in ended because the service turned it down, and none has followed. */
  wasRefused(): boolean {
    return this.refused;
  }

  /** The session, restored and renewed where needed; nothing when that can't be done now. */
  async getSession(): Promise<Session | null> {
    if (this.session && !isExpired(this.session)) return this.session;
    this.restoring ??= this.startRestore();
    return this.restoring;
  }

  /** The token as it is, without waiting or asking anyone. */
  getAccessToken(): string | null {
    return this.session?.access_token ?? null;
  }

  /** Whose session it is, without waiting or asking anyone. */
  getUserId(): string | null {
    return this.session?.user.id ?? null;
  }

  /**
   * A token that is fresh by the local clock. Callers that come while one is being fetched share
   * it; `force` renews a token that looks fresh but was rejected.
   */
  async ensureFreshToken({ force }: { force?: boolean } = {}): Promise<string | null> {
    const forced = force === true;
    if (!forced && this.session && !isExpired(this.session)) return this.session.access_token;
    while (forced && this.refreshInFlight && !this.refreshInFlightIsForce) {
      await this.refreshInFlight;
    }
    if (this.refreshInFlight) return this.refreshInFlight;
    this.refreshInFlightIsForce = forced;
    const refresh = this.doRefresh(forced).finally(() => {
      if (this.refreshInFlight === refresh) this.refreshInFlight = null;
    });
    this.refreshInFlight = refresh;
    return refresh;
  }

  /** The service, or the backend, doesn't take this sign-in any more. */
  refuse(): void {
    const wasInUse = this.session !== null;
    const wasAwaited = this.heldUp;
    // The old client would renew its session by itself, and so sign in again unseen.
    this.replaceClient(this.connect());
    this.session = null;
    this.refused = true;
    try {
      this.store.clearStoredSession();
    } finally {
      if (wasInUse) this.ended.tell(true);
      if (wasAwaited) this.restored.tell(null);
    }
  }

  /** Signs out here at once, then tells the service as far as it can be reached. */
  async logout(): Promise<void> {
    const client = this.supabase;
    this.replaceClient(this.connect());
    this.session = null;
    this.stopPeriodicRefresh();
    this.ended.tell(false);
    try {
      this.store.clearStoredSession();
    } finally {
      // Only here: the user's other devices stay signed in.
      const signOut = client.auth.signOut({ scope: 'local' }).catch(asReply);
      const reply = await within(signOut, SIGN_OUT_LIMIT_MS);
      if (reply?.error) console.warn('Signout error (ignored):', reply.error.message);
    }
  }

  protected connect(flowType?: 'pkce'): SupabaseClient {
    return connect(this.url, this.anonKey, flowType);
  }

  /** Makes this the user's sign-in. Fails, and changes nothing, when it can't be stored. */
  protected begin(client: SupabaseClient, session: Session): void {
    this.store.persistSession(toStored(session));
    this.replaceClient(client);
    this.session = session;
    this.startPeriodicRefresh();
    this.tokenRefreshed.tell(session.access_token);
  }

  private replaceClient(client: SupabaseClient): void {
    void this.supabase.auth.stopAutoRefresh();
    this.supabase = this.follow(client);
    this.restoring = null;
    this.refreshInFlight = null;
    this.heldUp = false;
    this.refused = false;
    clearTimeout(this.retryTimer);
  }

  /** Lets the client renew its session by itself, and takes over what it renewed. */
  private follow(client: SupabaseClient): SupabaseClient {
    client.auth.onAuthStateChange((event, session) => {
      if (event === 'TOKEN_REFRESHED' && session) this.adopt(client, session);
    });
    void client.auth.startAutoRefresh();
    return client;
  }

  /** Takes over what a client renewed, unless its sign-in has ended. */
  private adopt(client: SupabaseClient, session: Session): Session | null {
    if (client !== this.supabase) return null;
    const isNew = session.access_token !== this.session?.access_token;
    this.session = session;
    if (isNew) {
      try {
        this.store.persistSession(toStored(session));
      } catch (error) {
        // The old refresh token is spent: the new session has to serve at least for this run.
        console.error('Failed to save the renewed session:', messageOf(error));
      }
      this.tokenRefreshed.tell(session.access_token);
    }
    if (this.heldUp) {
      this.heldUp = false;
      this.restored.tell(session);
    }
    return session;
  }

  /** Starts a restore. Its callers share one wait for it, which may end first. */
  private startRestore(): Promise<Session | null> {
    const restore = this.restore().finally(() => {
      if (this.restoring === wait) this.restoring = null;
    });
    const wait = within(restore, NETWORK_LIMIT_MS).then((session) => {
      if (session === undefined && this.restoring === wait) this.heldUp = true;
      return session ?? null;
    });
    return wait;
  }

  private async restore(): Promise<Session | null> {
    const client = this.supabase;
    const stored = this.store.getStoredSession();
    if (!stored) return null;
    const reply = await (isExpired(stored) ? renew : resume)(client, stored).catch(asReply);
    if (client !== this.supabase) return null;
    if (reply.session) return this.adopt(client, reply.session);
    if (reply.error && isRejection(reply.error)) {
      console.error('Session restore auth error:', reply.error.message);
      this.refuse();
    } else {
      console.error('Failed to restore session (will retry):', reply.error?.message);
      this.retryLater();
    }
    return null;
  }

  private retryLater(): void {
    this.heldUp = true;
    clearTimeout(this.retryTimer);
    this.retryTimer = setTimeout(() => void this.ensureFreshToken(), this.retryMs);
    this.retryTimer.unref();
  }

  /** Never fails: nothing on any failure, and only a refusal by the service ends the sign-in. */
  private async doRefresh(force: boolean): Promise<string | null> {
    try {
      if (force && this.session?.refresh_token) return await this.forceRefresh(this.session);
      console.log('[AuthService] Refreshing session (non-force)');
      return (await this.getSession())?.access_token ?? null;
    } catch (error) {
      console.error('[AuthService] Refresh unexpected error:', messageOf(error));
      return null;
    }
  }

  private async forceRefresh(tokens: Session): Promise<string | null> {
    console.log('[AuthService] Forcing refresh via refresh_token');
    const client = this.supabase;
    const { session, error } = await renew(client, tokens);
    if (client !== this.supabase) return null;
    if (session) return this.adopt(client, session)?.access_token ?? null;
    if (error && !isRejection(error)) {
      this.heldUp = true;
      throw error;
    }
    console.error('[AuthService] Forced refresh rejected:', error?.message ?? 'no session');
    this.refuse();
    return null;
  }

  private startPeriodicRefresh(): void {
    this.stopPeriodicRefresh();
    this.refreshInterval = setInterval(() => {
      if (this.session) void this.ensureFreshToken();
    }, KEEP_WARM_MS);
    this.refreshInterval.unref();
  }

  private stopPeriodicRefresh(): void {
    clearInterval(this.refreshInterval);
  }
}

function isExpired({ expires_at }: { expires_at?: number }): boolean {
  return !expires_at || Date.now() / 1000 > expires_at - SESSION_EXPIRY_BUFFER;
}

function toStored({ access_token, refresh_token, expires_at = 0 }: Session) {
  return { access_token, refresh_token, expires_at };
}

function asReply(error: unknown): SessionReply {
  return { session: null, error: error as SessionReply['error'] };
}
