import type { GatewayClient } from '../gateway/gateway-client';
import { GatewayLink } from '../gateway/gateway-link';
import { LongJobs, type LongJobsDeps } from '../progress/long-jobs';
import { ChatTurns, type ChatTurnsDeps } from './chat-turns';
import { EventForwarding, type ForwardingDeps } from './event-forwarding';

interface ConversationsDeps
  extends Omit<ChatTurnsDeps, 'client' | 'prepareGateway' | 'jobs'>,
    Omit<ForwardingDeps, 'jobs'>,
    Omit<LongJobsDeps, 'tell' | 'generateRunId'> {
  client: GatewayClient;
  token: string;
  followGateway(listener: { onReady(): void; onEnd(): void }): void;
  restartGateway(): Promise<void>;
  /** Names the conversation that the gateway's next model calls belong to. */
  nameSession(conversationId: string): void;
}

/** The page's conversations with the agent, whatever becomes of the gateway in between. */
export function openConversations(deps: ConversationsDeps) {
  const { client, send } = deps;
  const link = new GatewayLink(client, deps.token, () =>
    send('agent:status', { connected: false }),
  );
  const jobs = new LongJobs({
    ...deps,
    tell: (...message) => turns.tell(...message),
    generateRunId: () => client.generateRunId(),
  });
  const forwarding = new EventForwarding({ ...deps, jobs });
  forwarding.listenTo(client);
  const turns = new ChatTurns({
    ...deps,
    jobs,
    prepareGateway: async (conversationId, calledOff) => {
      await link.untilOpen(calledOff);
      // After the wait: a gateway that starts has its files written anew.
      deps.clearModelCooldown();
      deps.nameSession(conversationId);
    },
  });
  client.on('hung', () => {
    console.warn('[GatewayLink] The gateway hangs; starting another');
    deps.restartGateway().catch((error) => console.error('[GatewayLink] Restart failed:', error));
  });
  deps.followGateway({
    onReady: () => void link.resume(),
    onEnd: () => {
      client.rejectAllPending(new Error('Connection closed'));
      // Later, since a message that was not taken is told as such and leaves no run.
      setImmediate(() => forwarding.endLostRuns());
    },
  });
  return { link, turns, jobs };
}
