import type { RouterTurn } from '../../../../bridge/agent';
import { isStopIntent, MAY_RUN } from '../../../../bridge/shared/stop-intent';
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
 * routine ran by the clock, which happens elsewhere. What was stopped is told as such: the agent would
 * take it up again with the next question. `name` is the conversation's, and so the routine's.
 */
export function buildMoltbotPriorContext(messages: readonly ChatMessage[], name: string): string {
  const report = messages.findLast(isReport);
  const said = messages.filter(
    (message) => isWorthTelling(message) && (message === report || !isReport(message)),
  );
  const news = said.slice(firstNews(said));
  const chunks = news.flatMap((message, index) => {
    const hasRequest = isAgents(message) && !isReport(message) && index > 0;
    // An order to stop is told together with what it has stopped.
    const isNoted = isStopped(news, index) && !isOrderToStop(news, index + 1);
    return [...(hasRequest ? [] : [lineOf(message, name)]), ...(isNoted ? [STOPPED] : [])];
  });
  if (chunks.length === 0) return '';
  const heading = chunks.includes(STOPPED) ? UNFINISHED_TURNS : PRIOR_TURNS;
  return [heading, ...chunks, '---', ''].join('\n\n');
}

const PRIOR_TURNS =
  '[Prior turns you were not part of — the chit-chat router handled these and you never saw them. Treat them as part of this conversation so you do not contradict what was said:]';
const UNFINISHED_TURNS = '[Prior turns that you never saw, or not to their end:]';
const STOPPED = `[The above was stopped before it was done, though part of it may have happened. Don't go on with it, nor with what it was for, unless the user asks for it again, changed or not. ${MAY_RUN}]`;

function isWorthTelling(message: ChatMessage): boolean {
  if (message.type === 'status') return false;
  if (isAgents(message)) return true;
  return Boolean(message.content.trim()) && (message.type === 'user' || isFinished(message.status));
}

/** The agent knows all up to its last word here, but not that this was stopped. */
function firstNews(said: readonly ChatMessage[]): number {
  const last = said.findLastIndex((message) => isAgents(message) && !isReport(message));
  const reply = said[last];
  if (reply?.type !== 'agent') return 0;
  if (!reply.interrupted) return last + 1;
  return said[last - 1]?.type === 'user' ? last - 1 : last;
}

/** Nothing can be sent while the agent is at work: what has no answer by then was stopped or cut off. */
function isStopped(said: readonly ChatMessage[], index: number): boolean {
  const message = said[index];
  const next = said[index + 1];
  if (message?.type === 'user') return next?.type !== 'agent' || isReport(next);
  return message?.type === 'agent' && isAgents(message) && message.interrupted === true;
}

export function isOrderToStop(said: readonly ChatMessage[], index: number): boolean {
  const message = said[index];
  return message?.type === 'user' && isStopIntent(message.content) && isStopped(said, index);
}

function lineOf(message: ChatMessage, name: string): string {
  const content = message.content.trim();
  if (message.type !== 'agent') return `User: ${content}`;
  if (message.isRouterReply) return `Assistant (chit-chat): ${content}`;
  const how = message.status === 'error' ? ', which failed' : '';
  if (message.isProactive)
    return `Assistant (scheduled run of "${name}"${how}): ${content.replaceAll('\n', '\n> ')}`;
  return `Assistant (at work on "${name}")`;
}

/** What a routine said that ran by the clock. */
function isReport(message: ChatMessage): boolean {
  return message.type === 'agent' && message.isProactive === true;
}

function isAgents(message: ChatMessage): boolean {
  return message.type === 'agent' && !message.isRouterReply;
}

function isFinished(status: string | undefined): boolean {
  return status === undefined || status === 'result';
}
