/*
 * Signs users in by password, e-mailed code or Google, and answers for the user who is signed in.
 * Each way in works on a client from `connect`, and only once it yields a session does `begin`
 * make that the current sign-in. Both come from `SessionKeeper`, as do `getSession` and the
 * current client in `supabase`. The password and code ways return failures as an `error` text and
 * do not throw them. `getAuthService` returns null until `createAuthService` has run, and a later
 * call to that replaces the instance.
 */
import type { Session, SupabaseClient, User } from '@supabase/supabase-js';
import type { Done } from '../../bridge/results';
import { FAILURES } from '../../bridge/shared/failures';
import { messageOf } from '../../bridge/shared/message-of';
import type { AuthUser } from '../../bridge/sign-in';
import type { UserProfile } from '../../bridge/user';
import { GoogleSignIn, type GoogleSignInOptions, type LinkResult } from './google-sign-in';
import { type KeeperOptions, SessionKeeper } from './session-keeper';
import { reasonOf } from './supabase';

/**
 * `needsConfirmation` comes with a null `user`: the e-mail address has still to be confirmed with
 * a code.
 */
interface SignInReply {
  user: AuthUser | null;
  needsConfirmation?: boolean;
  error?: string;
}

export interface AuthServiceOptions extends KeeperOptions {
  google?: GoogleSignInOptions;
}

/** The one owner of the user's sign-in: every way in and out, and what hangs on the user's id. */
export class AuthService extends SessionKeeper {
  private readonly google: GoogleSignIn;

  constructor(
    supabaseUrl: string,
    supabaseAnonKey: string,
    { google, ...options }: AuthServiceOptions = {},
  ) {
    super(supabaseUrl, supabaseAnonKey, options);
    this.google = new GoogleSignIn(google);
  }

  async login(email: string, password: string): Promise<SignInReply> {
    const reply = await this.signIn({ user: null, error: 'No session returned' }, (client) =>
      client.auth.signInWithPassword({ email, password }),
    );
    return {
      ...reply,
      needsConfirmation: reply.error?.includes('Email not confirmed') || undefined,
    };
  }

  signup(email: string, password: string, name?: string): Promise<SignInReply> {
    const options = name ? { data: { firstName: name } } : undefined;
    // No session is the expected outcome here, not an error: the account waits for its code.
    return this.signIn({ user: null, needsConfirmation: true }, async (client) => {
      const reply = await client.auth.signUp({ email, password, options });
      // So that nobody learns who has an account, the service makes up a user and sends no code.
      const isMadeUp = reply.data.user?.identities?.length === 0;
      // Put into the reply as an error, so that `signIn` stops there and does not report a code
      // that will not come.
      return isMadeUp ? { ...reply, error: new Error('User already registered') } : reply;
    });
  }

  verifyOtp(email: string, token: string): Promise<SignInReply> {
    const error = 'Verification failed — no session returned';
    return this.signIn({ user: null, error }, (client) =>
      client.auth.verifyOtp({ email, token, type: 'signup' }),
    );
  }

  async resendSignupOtp(email: string): Promise<{ error?: string }> {
    try {
      const { error } = await this.connect().auth.resend({ type: 'signup', email });
      return error ? { error: reasonOf(error) } : {};
    } catch (error) {
      // Supabase returns its own errors in the reply and throws others; both end up in the same
      // shape.
      return { error: reasonOf(error) };
    }
  }

  /** Signs in with Google in the system's browser; nothing when cancelled or timed out. */
  async signInWithGoogle(): Promise<AuthUser | null> {
    // The exchange needs the verifier this client kept when the flow began, so the same client
    // must serve from start to end.
    const client = this.connect('pkce');
    return this.google.run(client, async (code, isWanted) => {
      const { data, error } = await client.auth.exchangeCodeForSession(code);
      if (error) console.error('Failed to set session from tokens:', error.message);
      // Asked after the exchange, since the user may have cancelled meanwhile. The new session is
      // then dropped and the current sign-in stays as it was.
      if (!data.session || !isWanted()) return null;
      this.begin(client, data.session);
      return this.extractUser(data.session.user);
    });
  }

  /** Takes the result of a Google sign-in that came as a link; false when none waits for it. */
  handleMacOAuthCallback(result: LinkResult): boolean {
    return this.google.deliverLink(result);
  }

  stopOAuthCallback(): void {
    this.google.cancel();
  }

  hasPendingOAuth(): boolean {
    return this.google.isPending();
  }

  override logout(): Promise<void> {
    // Cancelled first, so that a Google sign-in still open in the browser does not sign the user
    // in again afterwards.
    this.stopOAuthCallback();
    return super.logout();
  }

  async getUser(): Promise<AuthUser | null> {
    const session = await this.getSession();
    return session && this.extractUser(session.user);
  }

  async isAuthenticated(): Promise<boolean> {
    return (await this.getSession()) !== null;
  }

  async checkDesktopAccess(): Promise<boolean> {
    try {
      const user = await this.getUser();
      if (!user) return false;
      const { data } = await this.supabase
        .from('feature_access')
        .select('enabled')
        .eq('user_id', user.id)
        .eq('feature', 'desktop_app')
        .single();
      // Access needs a row that says true. `single` leaves `data` null unless exactly one row
      // matches, so a missing row or a failed query gives false, as does a thrown error.
      return data?.enabled === true;
    } catch (error) {
      console.error('Error checking desktop access:', messageOf(error));
      return false;
    }
  }

  /** Writes the given columns into this user's row, unless another has signed in meanwhile. */
  async upsertUserProfile(data: Partial<UserProfile>, userId: string | null): Promise<Done> {
    const user = await this.getUser();
    if (!user?.id) return { success: false, error: FAILURES.noSignIn };
    // `userId` is the user the data was meant for. A null never matches, because the current id is
    // not empty here.
    if (userId !== user.id) return { success: false, error: 'The user has changed' };
    // `user_id` comes after the spread, so an id inside `data` can not point to another row. An
    // existing row is updated in the given columns; otherwise one is inserted.
    const { error } = await this.supabase
      .from('user_profiles')
      .upsert({ ...data, user_id: userId }, { onConflict: 'user_id' });
    if (!error) return { success: true };
    console.error('[AuthService] upsertUserProfile failed:', error.message);
    return { success: false, error: error.message };
  }

  /**
   * Without a user, id and e-mail are empty strings. Empty names add no field at all, because
   * spreading a falsy value adds nothing.
   */
  extractUser(user: User | null | undefined): AuthUser {
    const { firstName, lastName } = namesIn(user?.user_metadata ?? {});
    return {
      id: user?.id ?? '',
      email: user?.email ?? '',
      ...(firstName && { firstName }),
      ...(lastName && { lastName }),
    };
  }

  /** Tries a way in with a client of its own, which takes over only when it succeeded. */
  private async signIn(
    withoutSession: SignInReply,
    ask: (
      client: SupabaseClient,
    ) => Promise<{ data: { session: Session | null }; error: Error | null }>,
  ): Promise<SignInReply> {
    try {
      const client = this.connect();
      const { data, error } = await ask(client);
      if (error) return { user: null, error: reasonOf(error) };
      if (!data.session) return withoutSession;
      // Inside the `try` because it can throw, for instance when the session can not be stored.
      // The reply is then an error and the earlier sign-in stays.
      this.begin(client, data.session);
      return { user: this.extractUser(data.session.user) };
    } catch (error) {
      return { user: null, error: reasonOf(error) };
    }
  }
}

/** Our own sign-up keeps a first name; Google gives the whole name. */
function namesIn({ firstName, lastName, full_name, name }: Record<string, string | undefined>) {
  // Either name is enough to skip the splitting, so a `firstName` of two words stays whole.
  if (firstName || lastName) return { firstName, lastName };
  // 'Ada King Lovelace' gives 'Ada' and 'King Lovelace'. With no name at all, splitting the empty
  // text gives one empty word, which `extractUser` leaves out.
  const [first, ...others] = (full_name || name || '').trim().split(/\s+/);
  return { firstName: first, lastName: others.join(' ') };
}

let service: AuthService | null = null;

export function createAuthService(
  supabaseUrl: string,
  supabaseAnonKey: string,
  options?: AuthServiceOptions,
): AuthService {
  service = new AuthService(supabaseUrl, supabaseAnonKey, options);
  return service;
}

/** Nothing when start-up found no sign-in service configured. */
export function getAuthService(): AuthService | null {
  return service;
}
