import { dialog } from 'electron';
import { getGatewayClient } from '../agent/gateway/gateway-client';
import { startGateway } from '../agent/gateway/gateway-process';
import { type AuthProxyHandle, createAuthProxy } from '../agent/model-proxy/local-proxy';
import { writeConnectionsFile } from '../agent/persona/persona-files';
import { getAgentWorkspaceDir } from '../agent/state-dir';
import { getTindralApiUrl } from '../backend/environment';
import { safeSend } from '../shell/channels';
import { isQuitting } from '../shell/quitting';
import { getAuthService } from '../sign-in/auth-service';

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
  } catch (error) {
    if (isQuitting()) return;
    console.error('Gateway startup failed:', error);
    if ((error as { code?: string }).code === 'BUNDLED_NODE_NOT_FOUND') await showMissingPart();
  }
  void writeConnectionsFileWithRetry();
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
      getFreshToken: (options) => auth.ensureFreshToken(options),
      onAuthFailure: () => {
        // The sign-in service is away, so nobody knows whether the token is really worthless.
        if (auth.isUnreachable()) return;
        console.warn(
          '[auth-proxy] Auth permanently failed — notifying renderer to re-authenticate',
        );
        safeSend('auth:state-changed', { authenticated: false, refused: true });
      },
    });
    authProxyRef = proxy;
    console.log(`[auth-proxy] listening on ${proxy.urls.backend} / ${proxy.urls.llm}`);
  } catch (error) {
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

const ATTEMPTS = 5;
const ATTEMPT_DELAY_MS = 3000;

/** Tells the agent whether WhatsApp is linked, as soon as the gateway can be asked. */
async function writeConnectionsFileWithRetry(): Promise<void> {
  for (let attempt = 1; attempt <= ATTEMPTS; attempt++) {
    if (isQuitting()) return;
    const client = getGatewayClient();
    try {
      if (client.isConnected()) {
        const status = await client.callGatewayMethod('channels.status', {});
        const { linked, connected } = readWhatsApp(status);
        writeConnectionsFile(getAgentWorkspaceDir(), linked, connected);
        return;
      }
    } catch (error) {
      console.warn(`[Bootstrap] CONNECTIONS.md attempt ${attempt}/${ATTEMPTS} failed:`, error);
    }
    if (attempt < ATTEMPTS) {
      await new Promise((resolve) => setTimeout(resolve, ATTEMPT_DELAY_MS).unref());
    }
  }
  console.warn('[Bootstrap] Could not write CONNECTIONS.md after all retries');
}

function readWhatsApp(status: unknown): { linked: boolean; connected: boolean } {
  const channels = (status as { channels?: { whatsapp?: Record<string, unknown> } } | null)
    ?.channels;
  return {
    linked: channels?.whatsapp?.linked === true,
    connected: channels?.whatsapp?.connected === true,
  };
}
