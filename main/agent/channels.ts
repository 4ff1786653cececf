import { messageOf } from '../../bridge/shared/message-of';
import { MAY_RUN } from '../../bridge/shared/stop-intent';
import { getApiClient } from '../backend/api-client';
import { getTindralWebUrl, hasApiKey } from '../backend/environment';
import { handle, safeSend } from '../shell/channels';
import { getAuthService } from '../sign-in/auth-service';
import { type GatewayClient, getGatewayClient } from './gateway/gateway-client';
import { clearAuthProfileCooldown, updateSessionKey } from './gateway/gateway-config';
import type { GatewayLink } from './gateway/gateway-link';
import {
  ensureGateway,
  followGateway,
  getGatewayToken,
  isGatewayReady,
  restartGateway,
} from './gateway/gateway-process';
import { getByokConfig } from './own-key/own-key';
import { OwnKeyReports } from './own-key/own-key-reports';
import { isAgentReserved, onAgentHandedOver } from './persona/agent-owner';
import type { LongJobs } from './progress/long-jobs';
import { SignInFailsafe } from './progress/sign-in-failsafe';
import { getTindralStateDir } from './state-dir';
import { classifyMessage } from './turns/chat-router';
import type { ChatTurns } from './turns/chat-turns';
import { openConversations } from './turns/conversations';
import { runRegistry } from './turns/run-registry';
import { getSkillManifest } from './turns/skill-manifest';

let chatTurns: ChatTurns | undefined;

/** For work that the application gives the agent by itself. */
export function getChatTurns(): ChatTurns {
  if (!chatTurns) throw new Error('The agent is not within reach yet');
  return chatTurns;
}

/** Puts the agent within the page's reach: its conversations, its events and its connection. */
export function registerAgentChannels(): void {
  const client = getGatewayClient();
  const reports = new OwnKeyReports(() => getByokConfig().enabled, getApiClient);
  const { link, turns, jobs } = openConversations({
    client,
    token: getGatewayToken(),
    registry: runRegistry,
    send: safeSend,
    followGateway,
    restartGateway,
    isGatewayReady,
    freshenSignIn: async () => void (await getAuthService()?.ensureFreshToken()),
    clearModelCooldown: clearAuthProfileCooldown,
    nameSession: (conversationId) => updateSessionKey(getTindralStateDir(), conversationId),
    getSkillManifest,
    classify: classifyMessage,
    onUserMessage: (conversationId, text) => reports.noteQuestion(conversationId, text),
    onAnswer: (conversationId, text) => reports.reportAnswer(conversationId, text),
    read: readBackend,
    datasetLink: (tableId) => `${getTindralWebUrl()}/datasets/${tableId}`,
  });
  chatTurns = turns;
  // What one user has asked for, and what their agent found, is not for the next one's.
  onAgentHandedOver(() => {
    turns.callOff();
    reports.forget();
    jobs.stop('disconnected');
  });
  new SignInFailsafe(async () => getAuthService()?.ensureFreshToken()).listenTo(client);
  runRegistry.onChange = (runningTaskIds) => safeSend('task:running-state', { runningTaskIds });
  handle('task:get-running', () => ({ runningTaskIds: runRegistry.runningTaskIds() }));
  runRegistry.startSweep();

  registerConversationChannels(turns);
  registerConnectionChannels(link, client, jobs);
}

async function readBackend(path: string): Promise<unknown> {
  const client = getApiClient();
  if (!client) throw new Error('No backend is configured');
  return client.get(path);
}

function registerConversationChannels(turns: ChatTurns): void {
  handle('agent:send-message', (text, conversationId, history, priorContext) =>
    turns.send(text, conversationId, history, priorContext),
  );
  handle('agent:send-message-with-attachments', (text, attachments, conversationId) =>
    turns.sendWithAttachments(text, attachments, conversationId),
  );
  handle('agent:abort', (conversationId) => turns.stop(conversationId));
  handle('project:pause', (id, conversationId = 'main', request) =>
    turns.stopAndTell(conversationId, `Task ${id} paused. Waiting for resume.${named(request)}`),
  );
  handle('project:resume', (id, conversationId = 'main', request) =>
    turns.tell(
      conversationId,
      `Resume task ${id}. Continue where you left off.${named(request)} The user wants this to go on. Whatever else was asked for here and isn't done was stopped: leave it unless they ask for it again. ${MAY_RUN}`,
    ),
  );
  handle('project:cancel', (id, conversationId = 'main', request) =>
    turns.stopAndTell(
      conversationId,
      `Task ${id} cancelled.${named(request)} Don't go on with it unless the user asks for it again. ${MAY_RUN}`,
    ),
  );
}

const named = (request: string | undefined) =>
  request ? ` It is what the user has asked for with these words: "${request}".` : '';

function registerConnectionChannels(
  link: GatewayLink,
  client: GatewayClient,
  jobs: LongJobs,
): void {
  handle('agent:connect', async () => {
    try {
      // Whoever else holds the port must not hear the gateway's token.
      await ensureGateway();
      await link.open();
      return { success: true };
    } catch (error) {
      return { success: false, error: messageOf(error), isReserved: isAgentReserved() };
    }
  });
  handle('agent:status', () => ({ connected: client.isConnected() }));
  handle('agent:disconnect', () => {
    link.close();
    jobs.stop('disconnected');
  });
  handle('gateway:ready', isGatewayReady);
  handle('config:has-api-key', hasApiKey);
  handle('config:web-url', getTindralWebUrl);
}
