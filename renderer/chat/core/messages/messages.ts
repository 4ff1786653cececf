import type { AttachmentRef } from '../attachments/types';
import type {
  AgentMessage,
  ChatMessage,
  StatusMessage,
  ToolCallRecord,
  UserMessage,
} from '../types';
import type { Job } from '../work/job-progress';
import { workStartedBy } from './started-work';

export function createUserMessage(
  content: string,
  now: number,
  attachments: AttachmentRef[] = [],
): UserMessage {
  return {
    id: crypto.randomUUID(),
    type: 'user',
    content,
    timestamp: new Date(now),
    ...(attachments.length > 0 && { attachments }),
  };
}

export function createStatusMessage(
  content: string,
  statusType: string,
  now: number,
): StatusMessage {
  return { id: crypto.randomUUID(), type: 'status', content, statusType, timestamp: new Date(now) };
}

/**
 * Nothing writes to these messages any more, so none may look as if it were being written. The
 * very same list comes back when there is nothing to end.
 */
export function endUnfinished(messages: readonly ChatMessage[]): readonly ChatMessage[] {
  if (!messages.some(isUnfinished)) return messages;
  return messages.map((message) =>
    isUnfinished(message) ? { ...message, status: 'result', interrupted: true } : message,
  );
}

function isUnfinished(message: ChatMessage): message is AgentMessage {
  return message.type === 'agent' && message.status === 'progress';
}

/** The reply that began a search that still goes on, unless it is marked already, else the latest. */
export const latestReply = (messages: readonly ChatMessage[], jobs: readonly Job[] = []) =>
  messages.findLast(
    (message) =>
      message.type === 'agent' &&
      !message.interrupted &&
      message.toolCalls?.some((call) => isAtWork(call, jobs)),
  ) ?? messages.findLast(({ type }) => type === 'agent');

const isAtWork = (call: ToolCallRecord, jobs: readonly Job[]) =>
  jobs.some(
    ({ kind, progress }) =>
      kind === 'lead' && !progress.ended && progress.tableId === workStartedBy(call)?.id,
  );

/** The work that a reply has begun, the latest unless told otherwise, was stopped: nothing more comes of it. */
export const interrupt = (
  messages: readonly ChatMessage[],
  reply = latestReply(messages),
): readonly ChatMessage[] =>
  messages.map((message) =>
    message.type === 'agent' && message.id === reply?.id
      ? { ...message, interrupted: true }
      : message,
  );
