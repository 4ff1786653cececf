import type { AttachmentRef } from './attachments/types';
import type { MessageCard } from './messages/cards';

/** One conversation. Its id is also the agent's session key. Dates are ISO 8601 texts. */
export interface Conversation {
  id: string;
  name: string;
  status?: string;
  createdAt: string;
  updatedAt: string;
  lastMessageAt?: string;
  firstUserMessage?: string;
  /** What the user and the agent have said so far, in messages. */
  messageCount: number;
  hasUnread: boolean;
}

interface MessageBase {
  id: string;
  /** Markdown in what the agent says. */
  content: string;
  timestamp: Date;
}

export interface UserMessage extends MessageBase {
  type: 'user';
  attachments?: AttachmentRef[];
}

export interface AgentMessage extends MessageBase {
  type: 'agent';
  /** Where the run stands: still writing, ended, or failed. */
  status?: 'progress' | 'result' | 'error';
  runId?: string;
  /** The run was stopped or cut off; the text is as far as it came. */
  interrupted?: true;
  isProactive?: true;
  /** The small model in front of the agent wrote this. */
  isRouterReply?: true;
  toolCalls?: ToolCallRecord[];
  contentHistory?: ContentSnapshot[];
  cards?: readonly MessageCard[];
}

/** A line of the application's own, such as a send that failed. */
export interface StatusMessage extends MessageBase {
  type: 'status';
  statusType: string;
  icon?: string;
}

export type ChatMessage = UserMessage | AgentMessage | StatusMessage;

export interface ToolCallRecord {
  runId: string;
  tool: string;
  input?: unknown;
  output?: unknown;
  /** Whether its output told of a failure. */
  failed?: boolean;
  timestamp: number;
  actionType?: string;
  target?: string;
  details?: string;
}

/** A run's text as it stood when a tool was called. */
export interface ContentSnapshot {
  content: string;
  timestamp: Date;
  /** How many calls the run had made before this one. */
  toolCallIndex: number;
  toolName: string;
  toolDescription: string;
}

export type ConnectionStatus = 'disconnected' | 'connecting' | 'connected' | 'error' | 'retrying';
