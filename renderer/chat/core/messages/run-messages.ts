import type { AgentMessageEvent, ToolCallEvent } from '../../../../bridge/agent';
import { fieldsOf } from '../../../../bridge/shared/json';
import { readOutcome } from '../../../../bridge/shared/tool-outcome';
import { wasStopped } from '../../../../bridge/shared/was-stopped';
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

/** A run's one message has the run's id, so that whatever comes of the run finds it. */
export function runMessage(messages: Messages, runId: string): AgentMessage | undefined {
  const message = messages.findLast(({ id }) => id === runId);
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
    if (!text.trim() || isToldAlready(messages, event, text, now)) return messages;
    return withoutRepeats([...messages, newAgentMessage(event, text, now)], event, now);
  }

  // An error must not wipe out what the user was reading.
  if (event.type === 'error' && known.content.trim()) {
    const ended = replace(messages, { ...known, status: 'result', interrupted: true });
    return text.trim()
      ? [...ended, { ...newAgentMessage(event, text, now), id: failureId }]
      : ended;
  }
  const keepsText = !text.trim() || (isLabel(event) && known.content.trim());
  const { interrupted: _, ...rest } = known;
  const next = replace(messages, {
    ...rest,
    ...flags(event),
    content: keepsText ? known.content : text,
    status: event.type,
  });
  return withoutRepeats(next, event, now);
}

/** What other runs have said just now, without a word of the user between. */
function saidByOthers(messages: Messages, { runId }: AgentMessageEvent, now: number) {
  return messages
    .slice(messages.findLastIndex(({ type }) => type === 'user') + 1)
    .filter((message) => message.type === 'agent')
    .filter(
      (message) =>
        message.runId &&
        message.runId !== runId &&
        !message.interrupted &&
        now - message.timestamp.getTime() < REPEATED_WITHIN_MS,
    );
}

/** The same reply may come under two runs. While it is written, the second is silent until it says more. */
function isToldAlready(messages: Messages, event: AgentMessageEvent, text: string, now: number) {
  if (!event.runId || (event.type !== 'progress' && text.length <= SHORTEST_REPEAT)) return false;
  return saidByOthers(messages, event, now).some(
    ({ content, status }) =>
      content.startsWith(text) &&
      (status === 'error') === (event.type === 'error') &&
      (status !== 'progress' || event.type === 'progress'),
  );
}

/** A reply that is whole takes the place of what other runs have said of it, unless they did something. */
function withoutRepeats(messages: Messages, event: AgentMessageEvent, now: number): Messages {
  const whole = event.type === 'result' && event.runId && runMessage(messages, event.runId);
  if (!whole) return messages;
  const repeats = saidByOthers(messages, event, now).filter(
    ({ content, status, toolCalls }) =>
      !toolCalls &&
      status !== 'error' &&
      content.length > SHORTEST_REPEAT &&
      whole.content.startsWith(content),
  );
  return repeats.length > 0
    ? messages.filter((message) => !repeats.includes(message as AgentMessage))
    : messages;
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

/** The notice of a browser action says what the agent does, not what it wrote. */
function isLabel(event: AgentMessageEvent): boolean {
  return fieldsOf(event.data).browserAction === true;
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
