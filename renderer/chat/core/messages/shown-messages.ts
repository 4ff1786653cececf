import { formatFriendlyError, isTechnicalError } from '../../../app/friendly-errors';
import type { ChatMessage } from '../types';

type Messages = readonly ChatMessage[];

const HEARTBEAT = /\[heartbeat check\]|heartbeat[_ ]ok/i;
const SIGN_OF_LIFE =
  /^(ok|heartbeat|ack|ping|pong|alive|ready)[\s_-]*(ok|done|ready|alive|pong)?$/i;
/** What a connection says of itself has its own place. */
const CONNECTION_NOISE =
  /connection failed|connection error|not connected|gateway token mismatch|unauthorized|only valid as the first request|invalid_request/i;
/** Failures that reach us as if they were replies. Anything vaguer may well be a reply. */
const ERROR_AS_REPLY = /^\W*(all models failed|invalid_proxy_secret|missing_authorization)/i;

const shown = new WeakMap<Messages, Messages>();
/** A transcript mostly changes at its end: what stands before need not be looked at again. */
let latest: { messages: Messages; result: Messages } = { messages: [], result: [] };
const idsOf = new WeakMap<Messages, readonly string[]>();
let latestIds: readonly string[] = [];
const heartbeats = new WeakMap<ChatMessage, boolean>();
const reworded = new WeakMap<ChatMessage, ChatMessage>();

/**
 * The messages a user should see, worded for them. What is stored stays as it is, and a message
 * that needs no change is the stored one itself.
 */
export function shownMessages(messages: Messages): Messages {
  let result = shown.get(messages);
  if (!result) {
    const before = latest;
    const change = messages.findIndex((message, index) => message !== before.messages[index]);
    const from = change < 0 ? messages.length : change;
    const gone = shownFrom(before.messages, from).length;
    const kept = before.result.slice(0, before.result.length - gone);
    result = [...kept, ...shownFrom(messages, from)];
    shown.set(messages, result);
    latest = { messages, result };
  }
  return result;
}

/** Their ids, the same list while they stay. */
export function shownIds(messages: Messages): readonly string[] {
  const list = shownMessages(messages);
  let ids = idsOf.get(list);
  if (!ids) {
    const last = latestIds;
    const isSame = list.length === last.length && list.every(({ id }, index) => id === last[index]);
    ids = isSame ? last : list.map(({ id }) => id);
    idsOf.set(list, ids);
    latestIds = ids;
  }
  return ids;
}

function shownFrom(messages: Messages, from: number): Messages {
  return messages
    .slice(from)
    .filter((message, index) => !isNoise(message, messages[from + index - 1]))
    .map(inFriendlyWords);
}

/** An agent's signs of life are for the machinery; "ok" in answer to the user is a reply. */
function isNoise(message: ChatMessage, before: ChatMessage | undefined): boolean {
  const { content } = message;
  if (message.type === 'status') return CONNECTION_NOISE.test(content);
  if (message.type !== 'agent') return false;
  if (isHeartbeat(message)) return true;
  return before?.type !== 'user' && content.length < 20 && SIGN_OF_LIFE.test(content.trim());
}

/** Remembered, so that a growing reply doesn't have the whole conversation searched again. */
function isHeartbeat(message: ChatMessage): boolean {
  let is = heartbeats.get(message);
  if (is === undefined) {
    is = HEARTBEAT.test(message.content);
    heartbeats.set(message, is);
  }
  return is;
}

function inFriendlyWords(message: ChatMessage): ChatMessage {
  if (message.type !== 'agent') return message;
  const isError =
    message.status === 'error' ||
    (message.status === 'result' && ERROR_AS_REPLY.test(message.content));
  if (!isError || !isTechnicalError(message.content)) return message;
  let friendly = reworded.get(message);
  if (!friendly) {
    friendly = { ...message, content: formatFriendlyError(message.content) };
    reworded.set(message, friendly);
  }
  return friendly;
}

/** Whether the user still waits for the first sign of a reply in a conversation at work. */
export function awaitsFirstWord(messages: Messages): boolean {
  const last = messages.at(-1);
  if (last?.type !== 'agent') return true;
  if (last.status !== 'progress' || last.toolCalls?.length) return false;
  return !/^(?!Using tool: \S+[^\S\n]*$).*\S/m.test(last.content);
}
