/*
 * Answers the page's sign-in requests and pushes changes of the sign-in state to it. A login,
 * sign-up, verified code or Google sign-in that yields a user goes through finishSignIn, which
 * prepares the agent, sets off a gateway restart and then announces the user. A stored session
 * held up by the network takes another path: isAuthenticated leaves a wait in endWait, and its
 * callback does the preparing and announcing later. Sign-in and sign-out both end that wait first,
 * so that a late restore does not interfere with them.
 */
import { dialog } from 'electron';
import type { Done } from '../../bridge/results';
import { messageOf } from '../../bridge/shared/message-of';
import { within } from '../../bridge/shared/within';
import type { AuthUser, SignInResult, SignInState } from '../../bridge/sign-in';
import { restartGateway } from '../agent/gateway/gateway-process';
import { giveAgentTo } from '../agent/give-agent';
import { clearByokConfig, getByokConfig, keepOwnKeyOnlyFor } from '../agent/own-key/own-key';
import { applyByokConfig } from '../agent/own-key/own-key-channels';
import { isAgentOf, onAgentHandedOver } from '../agent/persona/agent-owner';
import { initializeBootstrap } from '../agent/persona/persona-files';
import { getAgentWorkspaceDir } from '../agent/state-dir';
import { getApiClient } from '../backend/api-client';
import { handle, safeSend } from '../shell/channels';
import { getAuthService } from './auth-service';
import { friendlyError } from './friendly-errors';
import { profileIsWritten } from './onboarding';

const NO_SERVICE = { success: false, error: 'Auth service not available' } as const;
/** A backend that answers nothing must not hold up a sign-in that has succeeded. */
const PROFILE_LIMIT_MS = 8_000;
/** The same, for settings that are still being saved when their user signs out. */
const SAVE_LIMIT_MS = 5_000;
const REFUSED = { authenticated: false, refused: true } as const;
/**
 * Also the answer when the sign-in itself worked but its user was no longer the current one once
 * the agent was ready.
 */
const CANCELLED = { success: false, error: 'Sign-in was cancelled or timed out' } as const;

export function registerSignInChannels(): void {
  getAuthService()?.onAuthFailure(() => safeSend('auth:state-changed', REFUSED));

  handle('auth:login', async (email, password) => {
    const auth = getAuthService();
    if (!auth) return NO_SERVICE;
    const { user, needsConfirmation, error = '' } = await auth.login(email, password);
    if (!user) return { success: false, error: friendlyError('login', error), needsConfirmation };
    return finishSignIn(user, 'login');
  });

  handle('auth:signup', async (email, password, name) => {
    const auth = getAuthService();
    if (!auth) return NO_SERVICE;
    const { user, needsConfirmation, error = '' } = await auth.signup(email, password, name);
    // Checked before the user, because a sign-up that awaits confirmation counts as a success
    // although nobody is signed in yet; a later auth:verify-otp call finishes it. In a login the
    // same flag accompanies a failure.
    if (needsConfirmation) return { success: true, needsConfirmation };
    if (!user) return { success: false, error: friendlyError('signup', error) };
    return finishSignIn(user, 'signup');
  });

  handle('auth:verify-otp', async (email, code) => {
    const auth = getAuthService();
    if (!auth) return NO_SERVICE;
    const { user, error = '' } = await auth.verifyOtp(email, code);
    if (!user) return { success: false, error: friendlyError('verifyOtp', error) };
    return finishSignIn(user, 'OTP verification');
  });

  handle('auth:resend-otp', async (email): Promise<Done> => {
    const auth = getAuthService();
    if (!auth) return NO_SERVICE;
    const { error } = await auth.resendSignupOtp(email);
    return error ? { success: false, error } : { success: true };
  });

  handle('auth:login-google', async () => {
    const auth = getAuthService();
    if (!auth) return NO_SERVICE;
    try {
      const user = await auth.signInWithGoogle();
      // The await keeps a rejection of finishSignIn inside this try block, so that it becomes an
      // error result too.
      return user ? await finishSignIn(user, 'Google OAuth') : CANCELLED;
    } catch (error) {
      return { success: false, error: messageOf(error) };
    }
  });

  handle('auth:cancel-google', () => {
    getAuthService()?.stopOAuthCallback();
    return { success: true };
  });

  handle('auth:logout', async () => {
    const auth = getAuthService();
    if (!auth) return NO_SERVICE;
    endWait?.();
    // Comes before the logout, so that pending saves get up to 5 seconds while their user is still
    // signed in. Running out of time does not stop the logout; it only leads to the warning at the
    // end.
    const isSaved = await profileIsWritten(SAVE_LIMIT_MS);
    await auth.logout().catch((error) => {
      console.error('Logout error (ignored):', messageOf(error));
    });
    dropOwnKey();
    safeSend('auth:state-changed', { authenticated: false });
    if (!isSaved) tellUnsaved();
    return { success: true };
  });

  handle('auth:get-user', async () => ({ user: (await getAuthService()?.getUser()) ?? null }));

  handle('auth:is-authenticated', isAuthenticated);

  handle('auth:check-desktop-access', async () => ({
    enabled: (await getAuthService()?.checkDesktopAccess()) ?? false,
  }));
}

/** Prepares the agent for the user, then tells the page. Neither can fail the sign-in. */
async function finishSignIn(user: AuthUser, way: string): Promise<SignInResult> {
  endWait?.();
  keepOwnKeyOnlyFor(user.id);
  await prepareAgent(user, way);
  // Not awaited, so a slow or failing restart does not delay the answer. What prepareAgent
  // returned is not used here: a fresh sign-in restarts the gateway in either case.
  restartGateway().catch((error) => {
    console.error(`Failed to restart gateway after ${way}:`, messageOf(error));
  });
  return tellSignedIn(user) ? { success: true, user } : CANCELLED;
}

/** Tells the page who is signed in, unless that has changed while the agent was prepared. */
function tellSignedIn(user: AuthUser): boolean {
  // Preparing can take seconds, since the profile alone may use up its 8. If the user signs out in
  // that time, the ids differ and a stale "signed in" is not sent.
  if (getAuthService()?.getUserId() !== user.id) return false;
  safeSend('auth:state-changed', { authenticated: true, user });
  return true;
}

/** Answers whether the gateway has to start anew. */
async function prepareAgent(user: AuthUser, way: string): Promise<boolean> {
  try {
    const isNewOwner = await giveAgentTo(user);
    // Called on its own line because inside the || below it would be skipped for a new owner. It
    // catches its own errors, so the catch block here deals with a failed giveAgentTo.
    const isWritten = await writePersonaFiles(user, way);
    return isNewOwner || isWritten;
  } catch {
    // Each start of the gateway tries again, and none succeeds before.
    const forget = onAgentHandedOver(async () => {
      // Unsubscribes first, so the files are written after one handover and not again at later
      // ones.
      forget();
      if (await writePersonaFiles(user, way)) await restartGateway().catch(() => {});
    });
    return true;
  }
}

/** Answers whether the files changed. */
async function writePersonaFiles(user: AuthUser, way: string): Promise<boolean> {
  try {
    const client = getApiClient();
    if (!client) return false;
    const profile = await within(client.getUserProfileComplete(), PROFILE_LIMIT_MS);
    // Turns a missing answer into an error, so that it is logged below like a failed request and
    // the sign-in goes on without the files.
    if (!profile) throw new Error('The backend does not answer');
    // Another user may have signed in meanwhile.
    if (!profile.profile?.onboarding_completed || !isAgentOf(user.id)) return false;
    const written = initializeBootstrap(getAgentWorkspaceDir(), user, profile);
    if (written) console.log(`[Auth] Bootstrap files generated after ${way}`);
    return written;
  } catch (error) {
    console.error('[Auth] Failed to generate bootstrap files:', messageOf(error));
    return false;
  }
}

function tellUnsaved(): void {
  const told = dialog.showMessageBox({
    type: 'warning',
    message: 'Your last settings may not be saved',
    detail: 'You are signed out. Please check your settings when you sign in again.',
    buttons: ['OK'],
  });
  told.catch((error) => console.error('Unsaved settings could not be told:', messageOf(error)));
}

/** The own model key goes with the user: from its store, the gateway's files and the gateway. */
function dropOwnKey(): void {
  // Has to be read before the store is cleared. Without a key there is nothing to take from the
  // gateway, and the restart is spared.
  const { hasKey } = getByokConfig();
  clearByokConfig();
  if (!hasKey) return;
  applyByokConfig().catch((error) => {
    console.error('Failed to restart gateway after logout:', messageOf(error));
  });
}

/**
 * Ends the current wait for a stored session. It is not reset after use, so the function may be
 * called more than once.
 */
let endWait: (() => void) | undefined;

/**
 * A stored sign-in that the network holds up is not "signed out": the page hears that it is
 * unreachable and, once the service has answered, how it ended.
 */
async function isAuthenticated(): Promise<SignInState> {
  const auth = getAuthService();
  if (!auth) return { authenticated: false };
  const authenticated = await auth.isAuthenticated();
  if (auth.wasRefused()) return REFUSED;
  if (authenticated || !auth.isUnreachable()) return { authenticated };
  // The page may ask again while a wait is open; the earlier one is ended so that a single
  // callback reports the outcome.
  endWait?.();
  endWait = auth.onRestored(async (session) => {
    endWait?.();
    if (!session) return safeSend('auth:state-changed', REFUSED);
    const user = auth.extractUser(session.user);
    // Unlike finishSignIn, this restarts only if the owner or the files changed or the handover
    // failed, and the page is told after the restart has settled.
    if (await prepareAgent(user, 'restore')) await restartGateway().catch(() => {});
    tellSignedIn(user);
  });
  return { authenticated, unreachable: true };
}
