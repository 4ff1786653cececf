/*
 * Connects one AccountSync to the application: tool calls from the gateway and contacts from the
 * save-contacts channel go into it, and its log lies in the user data folder. Flushing starts
 * last, once both sources are connected.
 */
import { join } from 'node:path';
import { app } from 'electron';
import { getGatewayClient } from '../agent/gateway/gateway-client';
import { getTindralApiUrl } from '../backend/environment';
import { handle } from '../shell/channels';
import { getAuthService } from '../sign-in/auth-service';
import { AccountSync } from './account-sync';

/** Lets the accounts know what the agent does. */
export function registerAccountChannels(): void {
  const sync = new AccountSync({
    logPath: join(app.getPath('userData'), 'entity-sync-log.jsonl'),
    apiUrl: getTindralApiUrl(),
    // Asked at each call, so a change of user needs no new AccountSync.
    getUserId: () => getAuthService()?.getUserId() ?? null,
    getSignIn: async () => {
      const session = await getAuthService()?.getSession();
      return session ? { userId: session.user.id, token: session.access_token } : null;
    },
  });
  getGatewayClient().on('tool-call', (call) => sync.handleToolCall(call));
  handle('save-contacts', (data) => sync.saveContacts(data));
  sync.start();
}
