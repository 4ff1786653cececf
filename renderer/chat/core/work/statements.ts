import { isByHand } from '../../../../bridge/routines';
import { readRunningSkill } from '../../../../bridge/shared/running-skill';
import { withoutMarks } from '../messages/message-text';
import { runMessage } from '../messages/run-messages';
import { isOrderToStop } from '../messages/turns';
import type { AgentMessage, ChatMessage, UserMessage } from '../types';
import { isAcknowledgement } from './wording';

// What a conversation says of its work.

/** What the agent says now stands at the end of its text. */
export const NEWS_LENGTH = 600;

/** What asks for work: the user's words, or a routine that was run by hand, whose run stands for both. */
export const isRequest = ({ id, type }: ChatMessage) => type === 'user' || isByHand(id);

/** The user's message that a run answers; nothing for a run that the agent began by itself. */
export function requestBehind(
  messages: readonly ChatMessage[],
  run: AgentMessage,
): UserMessage | undefined {
  if (isRequest(run)) return undefined;
  const earlier = messages.slice(0, messages.indexOf(run));
  const before = earlier.findLast(({ type }) => type !== 'status');
  return before?.type === 'user' ? before : undefined;
}

const MAX_REQUEST = 300;

/** What a message asks for; "Yes, please" asks for what was said before. */
export function findUserRequest(
  messages: readonly ChatMessage[],
  request: UserMessage,
): string | undefined {
  return messages
    .slice(0, messages.indexOf(request) + 1)
    .filter(({ type }) => type === 'user')
    .map(({ content }) => (readRunningSkill(content) ? '' : content.trim()))
    .findLast(saysEnough)
    ?.slice(0, MAX_REQUEST);
}

/** These words ask for what was asked for before. */
const GO_ON =
  /^(?:I've completed the action manually\. )?(?:please )?(?:continue|try again)(?: with the browser)?[.!]?$/i;

/** A request in the user's own words, with the question that a mere "Yes, please" has answered. */
export function requestInWords(
  messages: readonly ChatMessage[],
  requestId: string,
): string | undefined {
  const index = messages.findIndex(({ id }) => id === requestId);
  const request = messages[index];
  const content = request?.type === 'user' && request.content.trim();
  if (!content) return undefined;
  const skill = readRunningSkill(content);
  if (skill) return skill.shortcut;
  if (GO_ON.test(content)) {
    const before = brokenOffBefore(messages, index);
    if (before) return requestInWords(messages, before.id);
  } else if (saysEnough(content)) return content;
  const question = messages.slice(0, index).findLast(({ type }) => type === 'agent');
  const asked = question?.content.trim().split('\n').at(-1);
  return asked ? `${content} (in answer to: ${asked})` : content;
}

/** The request that was stopped or failed last, when nothing else was said since. */
function brokenOffBefore(messages: readonly ChatMessage[], index: number): UserMessage | undefined {
  const last = messages
    .slice(0, index)
    .findLast(({ type }, place) => type !== 'status' && !isOrderToStop(messages, place));
  if (last?.type === 'user') return last;
  if (last?.type !== 'agent' || last.isProactive) return undefined;
  if (!last.interrupted && last.status !== 'error') return undefined;
  // Why a run failed may stand in a message of its own, behind what it had said.
  return requestBehind(messages, runMessage(messages, last.runId ?? '') ?? last);
}

const saysEnough = (text: string) => text.length >= 10 && !isAcknowledgement(text);

export function isBeingWritten(message: ChatMessage): boolean {
  return message.type === 'agent' && message.status === 'progress';
}

/** The last line that stands in full: half a sentence says something else. */
export function latestStatement({ content, status }: AgentMessage): string {
  const news = content.slice(-NEWS_LENGTH);
  const end = status === 'progress' ? Math.max(news.lastIndexOf('\n'), news.lastIndexOf('. ')) : 0;
  const whole = status === 'progress' ? news.slice(0, Math.max(0, end + 1)) : news;
  return withoutMarks(whole.trim().split('\n').at(-1) ?? '');
}
