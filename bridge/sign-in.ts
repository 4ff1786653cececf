import { listener, request, sig } from './define';
import type { Done, Outcome } from './results';

export interface AuthUser {
  id: string;
  email: string;
  firstName?: string;
  lastName?: string;
}

export interface AuthStateChange {
  authenticated: boolean;
  /** Present only when `authenticated` is true. */
  user?: AuthUser;
  /** The service has ended the sign-in, not the user: tell them why they have to sign in again. */
  refused?: true;
}

export interface SignInState {
  authenticated: boolean;
  /** As in `AuthStateChange`. */
  refused?: true;
  /**
   * A sign-in is stored, but the sign-in service can't be reached to take it up. The user is not
   * signed out: say that the connection is missing instead of asking for a password. The main
   * process keeps trying; `onAuthStateChange` then tells how it ended, with the user or with
   * `authenticated` false. Signing in anew, or `logout`, ends the wait too.
   */
  unreachable?: true;
}

export type SignInResult = Outcome<{ user: AuthUser }>;
/** The address may still wait for the code that was sent when its account was made. */
type LogInResult = SignInResult & { needsConfirmation?: boolean };
/** A new account either is signed in at once or waits for the code sent by e-mail. */
type SignUpResult = Outcome<{ user?: AuthUser; needsConfirmation?: boolean }>;

export const auth = {
  login: request('auth:login', sig<(email: string, password: string) => LogInResult>()),
  signup: request(
    'auth:signup',
    sig<(email: string, password: string, name?: string) => SignUpResult>(),
  ),
  loginWithGoogle: request('auth:login-google', sig<() => SignInResult>()),
  verifyOtp: request('auth:verify-otp', sig<(email: string, token: string) => SignInResult>()),
  resendOtp: request('auth:resend-otp', sig<(email: string) => Done>()),
  cancelGoogleLogin: request('auth:cancel-google', sig<() => Done>()),
  logout: request('auth:logout', sig<() => Done>()),
  getUser: request('auth:get-user', sig<() => { user: AuthUser | null }>()),
  isAuthenticated: request('auth:is-authenticated', sig<() => SignInState>()),
  checkDesktopAccess: request('auth:check-desktop-access', sig<() => { enabled: boolean }>()),
  onAuthStateChange: listener('auth:state-changed', sig<(change: AuthStateChange) => void>()),
};
