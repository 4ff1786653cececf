import type { RouterTurn } from '../../../../bridge/agent';
import type { ChatMessage } from '../types';

const ROUTER_HISTORY_TURNS = 8;

/** The latest finished turns, oldest first. */
export function buildRouterHistory(messages: readonly ChatMessage[]): RouterTurn[] {
  const turns: RouterTurn[] = [];
  for (const message of messages.toReversed()) {
    if (turns.length === ROUTER_HISTORY_TURNS) break;
    const content = message.content.trim();
    if (!content) continue;
    if (message.type === 'user') turns.push({ role: 'user', content });
    if (message.type === 'agent' && isFinished(message.status)) {
      turns.push({ role: 'assistant', content });
    }
  }
  return turns.reverse();
}

/**
 * What was said since the agent last spoke here: the small model in front of it answered alone, or a
 * routine ran by the clock, which happens elsewhere. `name` is the conversation's, and so the routine's.
 */
export function buildMoltbotPriorContext(messages: readonly ChatMessage[], name: string): string {
  const chunks: string[] = [];
  for (const message of messages.toReversed()) {
    if (message.type === 'status') continue;
    const content = message.content.trim();
    if (message.type === 'agent' && !message.isRouterReply) {
      const how = message.status === 'error' ? ', which failed' : '';
      if (message.isProactive)
        chunks.push(`Assistant (scheduled run of "${name}"${how}): ${content}`);
      break;
    }
    if (!content) continue;
    if (message.type === 'user') chunks.push(`User: ${content}`);
    else if (isFinished(message.status)) chunks.push(`Assistant (chit-chat): ${content}`);
  }
  if (chunks.length === 0) return '';
  return [PRIOR_TURNS, ...chunks.reverse(), '---', ''].join('\n\n');
}

const PRIOR_TURNS =
  '[Prior turns you were not part of — the chit-chat router handled these and you never saw them. Treat them as part of this conversation so you do not contradict what was said:]';

function isFinished(status: string | undefined): boolean {
  return status === undefined || status === 'result';
}
