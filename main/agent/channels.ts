import { getApiClient } from '../backend/api-client';
import { getTindralWebUrl, hasApiKey } from '../backend/environment';
import { handle, safeSend } from '../shell/channels';
import { within } from '../shell/time-limit';
import { getAuthService } from '../sign-in/auth-service';
import { classifyMessage } from './chat-router';
import { ChatTurns } from './chat-turns';
import { EventForwarding } from './event-forwarding';
import { getGatewayClient } from './gateway-client';
import { clearAuthProfileCooldown, updateSessionKey } from './gateway-config';
import { followGateway, getGatewayToken, isGatewayReady } from './gateway-process';
import { getByokConfig } from './own-key';
import { OwnKeyReports } from './own-key-reports';
import { runRegistry } from './run-registry';
import { getSkillManifest } from './skill-manifest';
import { getTindralStateDir } from './state-dir';

/** Whether the page has asked for a connection and not given it up. */
let pageIsConnected = false;

/** Puts the agent within the page's reach: its conversations, its events and its connection. */
export function registerAgentChannels(): void {
  const client = getGatewayClient();
  const shared = { registry: runRegistry, send: safeSend };
  const reports = new OwnKeyReports(() => getByokConfig().enabled, getApiClient);
  const turns = new ChatTurns({
    ...shared,
    client,
    prepareGateway,
    getSkillManifest,
    classify: classifyMessage,
    onUserMessage: (sessionKey, text) => reports.noteQuestion(sessionKey, text),
  });
  const forwarding = new EventForwarding({
    ...shared,
    isGatewayReady,
    clearModelCooldown: clearAuthProfileCooldown,
    onAnswer: (sessionKey, text) => reports.reportAnswer(sessionKey, text),
  });
  forwarding.listenTo(client);
  followGateway({
    // A page that was connected need not notice that the gateway was away for a moment.
    onReady: () => {
      if (pageIsConnected) client.connect(getGatewayToken()).catch(() => {});
    },
    onEnd: () => forwarding.endLostRuns(),
  });
  runRegistry.onChange = (runningTaskIds) => safeSend('task:running-state', { runningTaskIds });
  runRegistry.startSweep();

  registerConversationChannels(turns);
  registerConnectionChannels(client);
}

function registerConversationChannels(turns: ChatTurns): void {
  handle('agent:send-message', (text, sessionKey, history, priorContext) =>
    turns.send(text, sessionKey, history, priorContext),
  );
  handle('agent:send-message-with-attachments', (text, attachments, sessionKey) =>
    turns.sendWithAttachments(text, attachments, sessionKey),
  );
  handle('agent:abort', (sessionKey) => turns.stop(sessionKey));
  // A project is known by the conversation that its work runs in.
  handle('project:pause', (id) => turns.stopAndTell(id, `Task ${id} paused. Waiting for resume.`));
  handle('project:resume', (id) =>
    turns.tell(id, `Resume task ${id}. Continue where you left off.`),
  );
  handle('project:cancel', (id) => turns.stopAndTell(id, `Task ${id} cancelled.`));
}

function registerConnectionChannels(client: ReturnType<typeof getGatewayClient>): void {
  handle('agent:connect', async () => {
    try {
      await client.connect(getGatewayToken());
      pageIsConnected = true;
      return { success: true };
    } catch (error) {
      return { success: false, error: (error as Error).message };
    }
  });
  handle('agent:status', () => ({ connected: client.isConnected() }));
  handle('agent:disconnect', () => {
    pageIsConnected = false;
    client.disconnect();
  });
  handle('gateway:ready', isGatewayReady);
  handle('config:has-api-key', hasApiKey);
  handle('config:web-url', getTindralWebUrl);
}

/** How long a message waits for a gateway that is on its way back. */
const RECONNECT_WAIT_MS = 8_000;

async function untilConnected(): Promise<void> {
  const client = getGatewayClient();
  if (client.isConnected()) return;
  // Not back in time: the send then fails and says so.
  const connected = new Promise((resolve) => client.once('connected', resolve));
  await within(connected, RECONNECT_WAIT_MS);
}

/** A fresh sign-in, no waiting after old failures, and the conversation that the costs belong to. */
async function prepareGateway(sessionKey: string): Promise<void> {
  await getAuthService()?.ensureFreshToken();
  await untilConnected();
  clearAuthProfileCooldown();
  updateSessionKey(getTindralStateDir(), sessionKey);
}
