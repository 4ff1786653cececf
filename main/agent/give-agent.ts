import type { AuthUser } from '../../bridge/sign-in';
import { stopAgent } from './gateway/gateway-process';
import { handOverAgent, reserveAgentFor } from './persona/agent-owner';

/**
 * Makes the agent the signed-in user's, and leaves the gateway stopped when it was another's. Returns
 * whether it changed hands. When that fails, no gateway starts until it has succeeded.
 */
export async function giveAgentTo(user: AuthUser): Promise<boolean> {
  if (!reserveAgentFor(user)) return false;
  // It writes these files while it runs.
  await stopAgent();
  handOverAgent();
  return true;
}
