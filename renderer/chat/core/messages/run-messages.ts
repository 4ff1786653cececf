import type { AgentMessageEvent, ToolCallEvent } from '../../../../bridge/agent';
import { readOutcome } from '../../../../bridge/shared/tool-outcome';
import type { AgentMessage, ChatMessage, ToolCallRecord } from '../types';

export const MAX_TOOL_CALLS = 100;
const CALLS_WITH_FULL_OUTPUT = 20;
const MAX_OLD_OUTPUT_LENGTH = 1_000;
const MIN_SNAPSHOT_LENGTH = 20;
/** Shorter replies say the same by chance. */
const SHORTEST_REPEAT = 20;
/** Nor is a later one the same reply again. */
const REPEATED_WITHIN_MS = 30_000;

type Messages = readonly ChatMessage[];

/** A run's one message has the run's id, or is shared with it, so that whatever comes of the run finds it. */
export function runMessage(messages: Messages, runId: string): AgentMessage | undefined {
  const message =
    messages.findLast(({ id }) => id === runId) ??
    messages.findLast((message) => message.type === 'agent' && message.sharedWith === runId);
  return message?.type === 'agent' ? message : undefined;
}

/** Writes what the agent says into its run's message, which the first words bring into being. */
export function withAgentText(
  before: Messages,
  event: AgentMessageEvent,
  text: string,
  now: number,
): Messages {
  const failureId = `${event.runId} failure`;
  // A run that goes on after a failure was tried again.
  const messages = before.some(({ id }) => id === failureId)
    ? before.filter(({ id }) => id !== failureId)
    : before;
  const known = event.runId ? runMessage(messages, event.runId) : undefined;
  if (!known) {
    if (!text.trim()) return messages;
    const told = repeatedBy(event, text, messages, now);
    if (!told) return [...messages, newAgentMessage(event, text, now)];
    if (event.type === 'error') return messages;
    return withAgentText(replace(messages, { ...told, sharedWith: event.runId }), event, text, now);
  }

  // An error must not wipe out what the user was reading.
  if (event.type === 'error' && known.content.trim()) {
    // What another run has ended, or still writes, is not cut off by it.
    const isWhole = known.sharedWith && (known.status === 'result' || known.id !== event.runId);
    const ended = isWhole
      ? messages
      : replace(messages, { ...known, status: 'result', interrupted: true });
    return text.trim() && !repeatedBy(event, text, messages, now)
      ? [...ended, { ...newAgentMessage(event, text, now), id: failureId }]
      : ended;
  }
  const isBehind = known.sharedWith && known.content.startsWith(text);
  const isOver = known.status === 'result' && !known.interrupted;
  if (isBehind && (isOver || event.type === 'progress')) return messages;
  const isAhead = text.startsWith(known.content);
  if (known.sharedWith && !isBehind && !isAhead && !isLabel(event))
    return withAgentText(parted(messages, known, event.runId), event, text, now);
  const keepsText = isBehind || !text.trim() || (isLabel(event) && known.content.trim());
  const { interrupted: _, ...rest } = known;
  return replace(messages, {
    ...rest,
    ...flags(event),
    content: keepsText ? known.content : text,
    status: event.type,
  });
}

/** The message since the user's last one in which another run says the same, as far as both have come. */
function repeatedBy(
  { runId, type }: AgentMessageEvent,
  text: string,
  messages: Messages,
  now: number,
): AgentMessage | undefined {
  if (!runId) return undefined;
  return messages
    .slice(messages.findLastIndex((message) => message.type === 'user') + 1)
    .filter((message) => message.type === 'agent')
    .find(({ runId, content, status, timestamp, interrupted }) => {
      if (!runId || interrupted || now - timestamp.getTime() >= REPEATED_WITHIN_MS) return false;
      // An error must not pass for the reply that it ends, nor the other way round.
      if ((status === 'error') !== (type === 'error')) return false;
      // What is still being written may turn out to be something else.
      if (type === 'progress' && content.startsWith(text)) return true;
      const [shorter, longer] = text.length < content.length ? [text, content] : [content, text];
      return shorter.length > SHORTEST_REPEAT && longer.startsWith(shorter);
    });
}

/** Two runs no longer say the same: each gets a message with what it did, the one that speaks the last. */
function parted(
  messages: Messages,
  { sharedWith: second = '', ...shared }: AgentMessage,
  speaker: string | undefined,
): Messages {
  const isOfSecond = ({ runId }: ToolCallRecord) => runId === second;
  const calls = shared.toolCalls ?? [];
  const ofFirst: AgentMessage = { ...shared, toolCalls: calls.filter((call) => !isOfSecond(call)) };
  const { contentHistory: _, ...rest } = shared;
  const ofSecond: AgentMessage = {
    ...rest,
    id: second,
    runId: second,
    toolCalls: calls.filter(isOfSecond),
  };
  const both = speaker === second ? [ofFirst, ofSecond] : [ofSecond, ofFirst];
  return messages.flatMap((message) => (message.id === shared.id ? both : message));
}

/** A tool call is told when it starts and again with its output, at times without its input. */
export function openCall(message: AgentMessage | undefined, { tool, input }: ToolCallEvent) {
  return message?.toolCalls?.findLast(
    (call) => call.tool === tool && call.output === undefined && isSameInput(call.input, input),
  );
}

function isSameInput(one: unknown, other: unknown): boolean {
  return (
    !saysAnything(one) || !saysAnything(other) || JSON.stringify(one) === JSON.stringify(other)
  );
}

/** Of some calls only their number is known at first. */
function saysAnything(input: unknown): boolean {
  if (!input || typeof input !== 'object') return Boolean(input);
  return Object.keys(input).some((name) => name !== 'toolCallId');
}

/** Adds what is newly known of a call to what was. */
function withMoreOfCall(
  messages: Messages,
  message: AgentMessage,
  known: ToolCallRecord,
  { input, output = known.output }: ToolCallEvent,
): Messages {
  const more = { output, failed: hasFailed(output), ...(saysAnything(input) && { input }) };
  const toolCalls = message.toolCalls?.map((call) =>
    call === known ? { ...call, ...more } : call,
  );
  return replace(messages, { ...message, toolCalls });
}

export const hasFailed = (output: unknown) => output != null && !readOutcome(output);

/** Notes a tool call on its run's message, with the text as it stood. */
export function withToolCall(
  messages: Messages,
  event: ToolCallEvent,
  toolDescription: string,
  now: number,
): Messages {
  const known = runMessage(messages, event.runId);
  const open = openCall(known, event);
  if (known && open) return withMoreOfCall(messages, known, open, event);
  const { sessionKey: _, ...call } = event;
  const message: AgentMessage =
    known ??
    newAgentMessage({ type: 'progress', content: '', runId: event.runId }, '', event.timestamp);
  const calls = message.toolCalls ?? [];
  const record = { ...call, failed: hasFailed(call.output) };
  const next: AgentMessage = { ...message, toolCalls: boundCalls([...calls, record]) };
  if (message.content.length > MIN_SNAPSHOT_LENGTH) {
    next.contentHistory = [
      ...(message.contentHistory ?? []),
      {
        content: message.content,
        timestamp: new Date(now),
        toolCallIndex: calls.length,
        toolName: event.tool,
        toolDescription,
      },
    ];
  }
  return known ? replace(messages, next) : [...messages, next];
}

function newAgentMessage(event: AgentMessageEvent, content: string, now: number): AgentMessage {
  return {
    id: event.runId || crypto.randomUUID(),
    type: 'agent',
    content,
    timestamp: new Date(now),
    // Nothing can follow what belongs to no run.
    status: event.runId || event.type === 'error' ? event.type : 'result',
    ...(event.runId && { runId: event.runId }),
    ...flags(event),
  };
}

function flags(event: AgentMessageEvent): Partial<AgentMessage> {
  return {
    ...(event.isProactive && { isProactive: true }),
    ...(event.isRouterReply && { isRouterReply: true }),
    ...(wasStopped(event) && { interrupted: true }),
  };
}

export function wasStopped(event: AgentMessageEvent): boolean {
  return event.type === 'result' && dataOf(event).aborted === true;
}

/** The notice of a browser action says what the agent does, not what it wrote. */
function isLabel(event: AgentMessageEvent): boolean {
  return dataOf(event).browserAction === true;
}

function dataOf(event: AgentMessageEvent): Record<string, unknown> {
  return event.data && typeof event.data === 'object'
    ? (event.data as Record<string, unknown>)
    : {};
}

function replace(messages: Messages, message: AgentMessage): Messages {
  const index = messages.findLastIndex(({ id }) => id === message.id);
  return messages.with(index, message);
}

/** What a tool answered can be a whole web page: only the latest answers stay in full. */
function boundCalls(calls: ToolCallRecord[]): ToolCallRecord[] {
  const kept = calls.slice(-MAX_TOOL_CALLS);
  const firstFull = kept.length - CALLS_WITH_FULL_OUTPUT;
  return kept.map((call, index) =>
    index < firstFull && isLarge(call.output) ? { ...call, output: '[truncated]' } : call,
  );
}

function isLarge(output: unknown): boolean {
  return typeof output === 'string'
    ? output.length > MAX_OLD_OUTPUT_LENGTH
    : typeof output === 'object' && output !== null;
}
