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
  /**
   * `aborted` is true on the result of a run that was stopped, `browserAction` on a notice of what the
   * agent begins to do in its browser: its content is no part of the reply.
   */
  data?: unknown;
  /** The small model in front of the agent wrote this. */
  isRouterReply?: boolean;
  /** A routine's output that nobody asked for just now. */
  isProactive?: boolean;
}

/** Comes when a tool starts and again with its output: the same run, tool and input. */
export interface ToolCallEvent {
  runId: string;
  tool: string;
  input?: unknown;
  output?: unknown;
  timestamp: number;
  sessionKey?: string;
  /** The call in short: "navigate", its target the site; "click", its target the element. */
  actionType?: string;
  target?: string;
  details?: string;
}

/** `isReserved`: the agent is still another user's, and this one must not have it before it is theirs. */
export type Connected = { success: true } | { success: false; error: string; isReserved?: boolean };

/** Every conversation that has a run, or a message on its way to one. */
export interface TaskRunningState {
  runningTaskIds: string[];
}

/** Why no more reports of a job follow. After a limit or a lost connection it may still go on. */
export type JobEnd = 'finished' | 'failed' | 'stalled' | 'stopped' | 'limit' | 'disconnected';

/**
 * How far a long job is. Each job reports until a last word that says how it `ended`; a conversation
 * can have several jobs at once.
 */
interface JobReport {
  /** In percent. */
  completion: number;
  /** In the words of the backend or the skill: "generating", "completed", "error_…" and others. */
  status: string;
  ended?: JobEnd;
  /** The conversation that started it. */
  sessionKey: string;
}

export interface LeadProgressPayload extends JobReport {
  /** "" until the search has its table: the first report that names one takes that one's place. */
  tableId: string;
  found: number;
  analyzed: number;
}

export interface EnrichProgressPayload extends JobReport {
  tableId: string;
  columnName: string;
  enriched: number;
  /** 0 until the rows are counted. */
  total: number;
}

interface SendingReport extends JobReport {
  sent: number;
  total: number;
}
export type LinkedInProgressPayload = SendingReport & { actionType?: string };
export type CampaignsProgressPayload = SendingReport & { templateName?: string };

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
  /** In pixels; 0 for what is no image or can't be decoded. */
  width: number;
  height: number;
}

/** One earlier turn of a conversation. */
export interface RouterTurn {
  role: 'user' | 'assistant';
  content: string;
}

/**
 * A project's work is that of its conversation, which `sessionKey` names; else that of "main". The agent
 * has never seen its id, but knows the `request` that it is for, in the user's words.
 */
type AboutProject = (id: string, sessionKey?: string, request?: string) => Done;

export const agent = {
  copyToClipboard: send('clipboard:write-text', sig<(text: string) => void>()),
  openExternal: request('shell:open-external', sig<(url: string) => void>()),
  isGatewayReady: request('gateway:ready', sig<() => boolean>()),
  hasApiKey: request('config:has-api-key', sig<() => boolean>()),
  getWebUrl: request('config:web-url', sig<() => string>()),
  checkHealth: request('backend:check-health', sig<() => boolean>()),
  connect: request('agent:connect', sig<() => Connected>()),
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
  /** The address that shows a stored file, or null when it isn't there. */
  mediaResolve: request('media:resolve', sig<(hash: string, ext: string) => string | null>()),
  /** Copies a stored file into the user's Downloads folder and shows it there. */
  mediaDownload: request(
    'media:download',
    sig<(hash: string, ext: string, fileName: string) => Outcome<{ destPath: string }>>(),
  ),
  abortAgent: request('agent:abort', sig<(sessionKey?: string) => Done>()),
  summarizeTask: request(
    'llm:summarize-task',
    sig<(userMessage: string) => Outcome<{ title: string }>>(),
  ),
  showBrowser: request('browser:show', sig<() => void>()),
  pauseProject: request('project:pause', sig<AboutProject>()),
  resumeProject: request('project:resume', sig<AboutProject>()),
  cancelProject: request('project:cancel', sig<AboutProject>()),
  /** For a page that was loaded while agents were at work; `onTaskRunningState` tells every change. */
  getRunningTasks: request('task:get-running', sig<() => TaskRunningState>()),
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
