import { dialog } from 'electron';
import { startGateway } from '../agent/gateway/gateway-process';
import { type AuthProxyHandle, createAuthProxy } from '../agent/model-proxy/local-proxy';
import { isAgentOf, onAgentHandedOver } from '../agent/persona/agent-owner';
import { getAnalyticsLogger } from '../analytics';
import { getTindralApiUrl } from '../backend/environment';
import { isQuitting } from '../shell/quitting';
import { getAuthService } from '../sign-in/auth-service';
import { reportedProxyLog } from './proxy-log';

let authProxyRef: AuthProxyHandle | null = null;

/** The running local proxy, if there is one. */
export function getAuthProxy(): AuthProxyHandle | null {
  return authProxyRef;
}

export function forgetAuthProxy(): void {
  authProxyRef = null;
}

export async function startAgent(): Promise<void> {
  try {
    await startGateway(authProxyRef);
    getAnalyticsLogger()?.lifecycle('gateway_started');
  } catch (error) {
    if (isQuitting()) return;
    getAnalyticsLogger()?.lifecycle('gateway_failed', {
      error: String(error),
    });
    console.error('Gateway startup failed:', error);
    if ((error as { code?: string }).code === 'BUNDLED_NODE_NOT_FOUND') await showMissingPart();
  }
}

/** Opens the agent's road to the backend. */
export async function startAuthProxy(): Promise<void> {
  const auth = getAuthService();
  if (!auth) {
    console.warn(
      '[auth-proxy] skipped — no auth service (user not logged in yet or Supabase not configured)',
    );
    return;
  }
  try {
    const proxy = await createAuthProxy({
      upstreamBaseUrl: getTindralApiUrl(),
      // While the agent is still another user's, nothing it does may happen in this one's name.
      getFreshToken: async (options) => {
        const token = await auth.ensureFreshToken(options);
        return isAgentOf(auth.getUserId()) ? token : null;
      },
      logger: reportedProxyLog(),
      onAuthFailure: (refusedToken) => {
        // The answer may come when somebody else has signed in.
        if (refusedToken !== auth.getAccessToken()) return;
        // The sign-in service is away, so nobody knows whether the token is really worthless.
        if (auth.isUnreachable()) return;
        console.warn(
          '[auth-proxy] Auth permanently failed — notifying renderer to re-authenticate',
        );
        getAnalyticsLogger()?.lifecycle('auth_proxy_auth_failure');
        auth.refuse();
      },
    });
    authProxyRef = proxy;
    // A script of the last user's agent may outlive it.
    onAgentHandedOver(() => proxy.renewSecret());
    console.log(`[auth-proxy] listening on ${proxy.urls.backend} / ${proxy.urls.llm}`);
    getAnalyticsLogger()?.lifecycle('auth_proxy_started', { port: proxy.port });
  } catch (error) {
    getAnalyticsLogger()?.lifecycle('auth_proxy_failed', {
      error: String(error),
    });
    console.error('[auth-proxy] failed to start:', error);
  }
}

async function showMissingPart(): Promise<void> {
  await dialog.showMessageBox({
    type: 'error',
    title: 'Startup Error',
    message: 'Gateway failed to start',
    detail: 'A required component is missing. Please reinstall the app.',
    buttons: ['Close'],
    defaultId: 0,
  });
}
