import { listener, request, send, sig } from './define';
import type { Done, Outcome } from './results';

/** What the agent says: the whole text of its run so far, never a piece of it. */
export interface AgentMessageEvent {
  type: 'progress' | 'result' | 'error';
  content: string;
  /** Absent only on notices about the connection. */
  runId?: string;
  /** The conversation's id. Absent on routine previews and connection notices. */
  sessionKey?: string;
  data?: unknown;
  /** The small model in front of the agent wrote this. */
  isRouterReply?: boolean;
  /** A routine's output that nobody asked for just now. */
  isProactive?: boolean;
}

export interface ToolCallEvent {
  runId: string;
  tool: string;
  input?: unknown;
  output?: unknown;
  timestamp: number;
  sessionKey?: string;
  actionType?: string;
  target?: string;
  details?: string;
}

/** Every conversation that has a run, or a message on its way to one. */
export interface TaskRunningState {
  runningTaskIds: string[];
}

export interface LeadProgressPayload {
  tableId: string;
  found: number;
  analyzed: number;
  completion: number;
  status: string;
  sessionKey?: string;
}

export interface EnrichProgressPayload {
  tableId: string;
  columnName: string;
  enriched: number;
  total: number;
  completion: number;
  status: string;
  sessionKey?: string;
}

interface SendingProgress {
  sent: number;
  total: number;
  completion: number;
  status: string;
  sessionKey?: string;
}
export type LinkedInProgressPayload = SendingProgress & { actionType?: string };
export type CampaignsProgressPayload = SendingProgress & { templateName?: string };

/** An attachment as it travels to the agent. */
export interface WireAttachment {
  mimeType: string;
  fileName?: string;
  /** Base64. */
  content: string;
}

/** A stored attachment: the SHA-256 of its bytes and its extension. */
export interface MediaRef {
  hash: string;
  ext: string;
}

/** One earlier turn of a conversation. */
export interface RouterTurn {
  role: 'user' | 'assistant';
  content: string;
}

export const agent = {
  copyToClipboard: send('clipboard:write-text', sig<(text: string) => void>()),
  openExternal: request('shell:open-external', sig<(url: string) => void>()),
  isGatewayReady: request('gateway:ready', sig<() => boolean>()),
  hasApiKey: request('config:has-api-key', sig<() => boolean>()),
  getWebUrl: request('config:web-url', sig<() => string>()),
  checkHealth: request('backend:check-health', sig<() => boolean>()),
  connect: request('agent:connect', sig<() => Done>()),
  disconnect: request('agent:disconnect', sig<() => void>()),
  getStatus: request('agent:status', sig<() => { connected: boolean }>()),
  sendMessage: request(
    'agent:send-message',
    sig<
      (
        text: string,
        sessionKey: string,
        recentHistory?: RouterTurn[],
        moltbotPriorContext?: string,
      ) => Done
    >(),
  ),
  sendMessageWithAttachments: request(
    'agent:send-message-with-attachments',
    sig<(text: string, attachments: WireAttachment[], sessionKey: string) => Done>(),
  ),
  mediaSave: request(
    'media:save',
    sig<(base64: string, mimeType: string, fileName: string) => Outcome<MediaRef>>(),
  ),
  mediaResolve: request('media:resolve', sig<(hash: string, ext: string) => unknown>()),
  mediaDownload: request(
    'media:download',
    sig<(hash: string, ext: string, fileName: string) => unknown>(),
  ),
  abortAgent: request('agent:abort', sig<(sessionKey?: string) => Done>()),
  summarizeTask: request(
    'llm:summarize-task',
    sig<(userMessage: string) => Outcome<{ title: string }>>(),
  ),
  showBrowser: request('browser:show', sig<() => void>()),
  pauseProject: request('project:pause', sig<(id: string) => Done>()),
  resumeProject: request('project:resume', sig<(id: string) => Done>()),
  cancelProject: request('project:cancel', sig<(id: string) => Done>()),
  onMessage: listener('agent:message', sig<(event: AgentMessageEvent) => void>()),
  onStatusChange: listener('agent:status', sig<(status: { connected: boolean }) => void>()),
  onGatewayOutput: listener('gateway:output', sig<(text: string) => void>()),
  onToolCall: listener('agent:tool-call', sig<(event: ToolCallEvent) => void>()),
  onLeadProgress: listener('lead-progress', sig<(progress: LeadProgressPayload) => void>()),
  onTaskRunningState: listener('task:running-state', sig<(state: TaskRunningState) => void>()),
  onEnrichProgress: listener('enrich-progress', sig<(progress: EnrichProgressPayload) => void>()),
  onLinkedInProgress: listener(
    'linkedin-progress',
    sig<(progress: LinkedInProgressPayload) => void>(),
  ),
  onCampaignsProgress: listener(
    'campaigns-progress',
    sig<(progress: CampaignsProgressPayload) => void>(),
  ),
};
