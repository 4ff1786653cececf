import { session } from 'electron';
import type { WhatsAppStatus } from '../../bridge/connections';
import { getGatewayClient } from '../agent/gateway/gateway-client';
import { onAgentHandedOver } from '../agent/persona/agent-owner';
import { writeConnectionsFile } from '../agent/persona/persona-files';
import { getAgentWorkspaceDir } from '../agent/state-dir';
import { handle } from '../shell/channels';
import { isQuitting } from '../shell/quitting';
import { calendar, GoogleConsent, gmail } from './google-consent';
import { WhatsApp } from './whatsapp';

export function registerConnectionChannels(): void {
  registerGoogleChannels();
  registerWhatsAppChannels();
}

function registerGoogleChannels(): void {
  const gmailConsent = new GoogleConsent(gmail);
  const calendarConsent = new GoogleConsent(calendar);
  // The consent pages would know the last user, and connect their account to the next one.
  onAgentHandedOver(() => {
    gmailConsent.close();
    calendarConsent.close();
    session.defaultSession
      .clearStorageData({ storages: ['cookies'] })
      .catch((error) => console.error('The consent pages still know the last user:', error));
  });
  handle('gmail:connect', () => gmailConsent.open('/gmail/auth-url'));
  handle('calendar:connect', (options) =>
    calendarConsent.open(
      `/google/calendar/auth-url${options?.upgradeScope ? '?upgrade_scope=true' : ''}`,
    ),
  );
}

function registerWhatsAppChannels(): void {
  const client = getGatewayClient();
  const whatsapp = new WhatsApp(client, tellAgent());
  client.on('connected', () => void whatsapp.settle(() => !isQuitting() && client.isConnected()));

  handle('whatsapp:status', () => whatsapp.status());
  handle('whatsapp:login-start', () => whatsapp.startLogin());
  handle('whatsapp:login-wait', () => whatsapp.waitForLogin());
  handle('whatsapp:disconnect', () => whatsapp.disconnect());
}

/** Keeps the agent's notes true about whether it can use WhatsApp. */
function tellAgent(): (status: WhatsAppStatus) => void {
  let told = '';
  // The next user's agent has notes of its own.
  onAgentHandedOver(() => {
    told = '';
  });
  return ({ linked, connected }) => {
    const state = `${linked} ${connected}`;
    if (state === told) return;
    try {
      writeConnectionsFile(getAgentWorkspaceDir(), linked, connected);
      told = state;
    } catch (error) {
      console.warn('[Bootstrap] Could not write CONNECTIONS.md:', error);
    }
  };
}
