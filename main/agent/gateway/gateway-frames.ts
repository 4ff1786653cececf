/** The JSON texts that travel between this application and the agent gateway. */
import type { ToolCallEvent } from '../../../bridge/agent';

export interface GatewayRequestFrame {
  type: 'req';
  id: string;
  method: string;
  params?: unknown;
}

export interface GatewayResponseFrame {
  type: 'res';
  id: string;
  ok: boolean;
  payload?: unknown;
  error?: { message?: string };
}

export interface GatewayEventFrame {
  type: 'event';
  event: string;
  payload?: unknown;
}

export type GatewayFrame = GatewayResponseFrame | GatewayEventFrame;

export interface AgentEventPayload {
  runId: string;
  /** The gateway's own name for the session; tool events may come without it. */
  sessionKey?: string;
  stream?: string;
  data?: {
    /** On "assistant": the current turn's whole text so far. On "error": what went wrong. */
    text?: unknown;
    name?: unknown;
    tool?: unknown;
    input?: unknown;
    output?: unknown;
    args?: unknown;
    result?: unknown;
    phase?: unknown;
    error?: unknown;
  };
}

export interface ChatEventPayload {
  runId: string;
  sessionKey?: string;
  state?: string;
  stopReason?: string;
}

export interface CronFiredEvent {
  jobId?: string;
  jobName?: string;
  runId?: string;
  text?: string;
}

/** What a routine had to say when the gateway itself delivered it to nobody. */
export interface HeartbeatSkippedEvent {
  preview: string;
  ts?: number;
  reason?: string;
  jobId?: string;
  jobName?: string;
  runId?: string;
  durationMs?: number;
}

/** A tool call that has to do with the agent's browser. */
export type BrowserActionEvent = Omit<ToolCallEvent, 'timestamp'>;
