import type { EventEmitter } from 'node:events';
import type { AgentMessageEvent, ToolCallEvent } from '../../../bridge/agent';
import { textIn } from '../../../bridge/shared/json';
import { traceLog } from '../../shell/debug-log';
import { briefJson } from '../brief-json';
import { isBrowserTool, parseBrowserAction } from '../browser/browser-action';
import { RunTools, type ToolCall } from '../browser/run-tools';
import { goesOnFrom } from '../goes-on-from';
import { makeRoom } from '../make-room';
import type {
  AgentEventPayload,
  BrowserActionEvent,
  ChatEventPayload,
  CronFiredEvent,
  GatewayEventFrame,
  HeartbeatSkippedEvent,
} from './gateway-frames';

/** All that can be heard of the agent, by name, with what each event brings. */
export interface GatewayEventMap {
  connected: [];
  /** A connection that dropped was not replaced within three seconds. */
  disconnected: [];
  error: [Error];
  /** Somebody listens at the gateway's port, but lets a new connection wait in vain. */
  hung: [];
  /** The agent is at a run, though it may not say anything for a while. */
  'run-begun': [runId: string];
  message: [AgentMessageEvent];
  'tool-call': [ToolCallEvent];
  'browser-action': [BrowserActionEvent];
  'cron-fired': [CronFiredEvent];
  'heartbeat-skipped': [HeartbeatSkippedEvent];
  /** Whatever the gateway says that this application doesn't know. */
  event: [GatewayEventFrame];
}
/** Where features put their listeners. */
export type GatewayEmitter = EventEmitter<GatewayEventMap>;

interface Run {
  /** The text of the turns that are over, ready to put the current one behind it. */
  finished: string;
  turn: string;
  tools: RunTools;
}

type RunEvent = Pick<AgentEventPayload, 'runId' | 'sessionKey'>;

/** How long a run's further endings are taken for echoes of the first. */
const RESULT_ECHO_MS = 30_000;

/** How much of what a run said last may describe its next step. */
const SAYINGS_LENGTH = 500;

/** Turns the gateway's event stream into what the rest of the main process listens to. */
export class GatewayEvents {
  private readonly runs = new Map<string, Run>();
  private readonly ended = new Map<string, 'result' | 'error'>();

  constructor(
    private readonly client: Pick<GatewayEmitter, 'emit'>,
    private readonly log = traceLog,
  ) {}

  handle(frame: GatewayEventFrame): void {
    const { event } = frame;
    const payload = (frame.payload ?? {}) as Record<string, unknown>;
    // A growing reply would fill the log with its own beginning.
    if (payload.stream !== 'assistant') {
      this.log(`[GatewayClient] Event ${event}: ${briefJson(payload, 500)}`);
    }
    if (event === 'agent') {
      if (hasRunId<AgentEventPayload>(payload)) this.handleAgent(payload);
    } else if (event === 'chat') {
      if (hasRunId<ChatEventPayload>(payload)) this.handleChat(payload);
    } else if (event === 'cron.fired') {
      const { jobId, jobName, runId, text } = {
        ...payload,
        ...(payload.payload as object),
      } as CronFiredEvent;
      this.client.emit('cron-fired', { jobId, jobName, runId, text });
    } else if (event === 'heartbeat') {
      const { status, ...rest } = payload as unknown as HeartbeatSkippedEvent & { status?: string };
      if (status !== 'skipped' || typeof rest.preview !== 'string' || !rest.preview) return;
      const { preview, ts, reason, jobId, jobName, runId, durationMs } = rest;
      this.client.emit('heartbeat-skipped', {
        preview,
        ts,
        reason,
        jobId,
        jobName,
        runId,
        durationMs,
      });
    } else if (event !== 'tick' && event !== 'health') {
      this.client.emit('event', frame);
    }
  }

  /** A tool that the gateway's log tells of: not each start comes over the socket. */
  noteToolStart(runId: string, tool: string, toolCallId: string): void {
    if (this.runs.has(runId)) this.reportUse({ runId }, { tool, input: { toolCallId } });
  }

  private handleAgent(payload: AgentEventPayload): void {
    const { runId, data = {} } = payload;
    // What was still on its way when the run ended would only open it again.
    if (this.ended.get(runId) === 'result') return;
    const tool = firstText(data.name, data.tool);
    if (tool && payload.stream !== 'tool') {
      const { input, output } = data;
      this.reportUse(payload, { tool, input, output });
    }
    switch (payload.stream) {
      case 'assistant':
        this.handleText(payload);
        break;
      case 'tool':
        this.handleTool(tool, payload);
        break;
      case 'lifecycle':
        if (data.phase === 'start') this.handleStart(runId);
        if (data.phase === 'end') this.emitResult(payload, this.forget(runId), payload);
        if (data.phase === 'error') this.emitError(payload, errorText(data.error) || 'Agent error');
        break;
      case 'error':
        this.emitError(payload, firstText(data.text) || 'Unknown error');
    }
  }

  private handleChat(payload: ChatEventPayload): void {
    const { runId, state } = payload;
    if (state === 'final') this.emitResult(payload, this.forget(runId), payload);
    if (state === 'aborted') {
      this.emitResult(payload, this.forget(runId) || 'Stopped.', { aborted: true });
    }
  }

  /** Each text is the turn's whole text so far; one that doesn't go on from the last begins a turn. */
  private handleText(payload: AgentEventPayload): void {
    const text = payload.data?.text;
    if (typeof text !== 'string' || !text) return;
    this.goOn(payload.runId);
    const run = this.runOf(payload.runId);
    if (run.turn && !goesOnFrom(text, run.turn)) {
      run.finished = `${textOf(run).trimEnd()}\n\n`;
      run.tools.startTurn();
    }
    run.turn = text;
    for (const call of run.tools.readText(text)) this.reportHint(payload, call);
    this.emitProgress(payload, textOf(run), payload);
  }

  /** Each call comes when it starts and again with its output. */
  private handleTool(tool: string, payload: AgentEventPayload): void {
    const { data = {} } = payload;
    const input = data.args ?? data.input;
    const run = this.runOf(payload.runId);
    run.tools.noteEvent();
    this.emitToolCall(payload, { tool, input, output: data.result ?? data.output });
    if (run.turn) {
      this.emitProgress(payload, textOf(run), { ...payload, toolAction: tool, toolInput: input });
    }
  }

  private handleStart(runId: string): void {
    this.runOf(runId).tools.startAgain();
    this.goOn(runId);
    this.client.emit('run-begun', runId);
  }

  /** A run that failed may be tried again, say with another model, and then has a result to give. */
  private goOn(runId: string): void {
    this.ended.delete(runId);
  }

  private reportUse(payload: RunEvent, call: ToolCall): void {
    this.runOf(payload.runId).tools.noteUse(call.tool);
    this.reportHint(payload, call);
  }

  private reportHint(payload: RunEvent, call: ToolCall): void {
    if (this.runOf(payload.runId).tools.isNews(call)) this.emitToolCall(payload, call);
  }

  private emitToolCall({ runId, sessionKey }: RunEvent, { tool, input, output }: ToolCall): void {
    const { turn } = this.runOf(runId);
    const action = parseBrowserAction(tool, input, turn.slice(-SAYINGS_LENGTH));
    const call = { tool, input, output, runId, sessionKey, ...action };
    if (isBrowserTool(tool)) this.client.emit('browser-action', call);
    this.client.emit('tool-call', { ...call, timestamp: Date.now() });
  }

  private emitProgress({ runId, sessionKey }: AgentEventPayload, content: string, data: unknown) {
    this.client.emit('message', { type: 'progress', content, runId, sessionKey, data });
  }

  /** The gateway tells a run's end more than once; the first telling carries the text. */
  private emitResult(from: { runId: string; sessionKey?: string }, content: string, data: unknown) {
    const { runId, sessionKey } = from;
    if (this.ended.has(runId)) return;
    this.rememberEnd(runId, 'result');
    this.client.emit('message', { type: 'result', content, runId, sessionKey, data });
  }

  private emitError(payload: AgentEventPayload, content: string): void {
    const { runId, sessionKey } = payload;
    this.forget(runId);
    this.rememberEnd(runId, 'error');
    this.client.emit('message', { type: 'error', content, runId, sessionKey, data: payload });
  }

  private rememberEnd(runId: string, how: 'result' | 'error'): void {
    this.ended.set(runId, how);
    setTimeout(() => this.ended.delete(runId), RESULT_ECHO_MS).unref();
  }

  private runOf(runId: string): Run {
    let run = this.runs.get(runId);
    if (!run) {
      run = { finished: '', turn: '', tools: new RunTools() };
      makeRoom(this.runs);
      this.runs.set(runId, run);
    }
    return run;
  }

  private forget(runId: string): string {
    const run = this.runs.get(runId);
    this.runs.delete(runId);
    return run ? textOf(run) : '';
  }
}

function textOf({ finished, turn }: Run): string {
  return finished + turn;
}

function hasRunId<Payload extends { runId: string }>(payload: unknown): payload is Payload {
  return typeof (payload as Payload).runId === 'string' && (payload as Payload).runId !== '';
}

function firstText(...values: unknown[]): string {
  return values.map(textIn).find(Boolean) ?? '';
}

function errorText(error: unknown): string {
  if (typeof error === 'string') return error;
  return firstText((error as Error | undefined)?.message) || briefJson(error, 500);
}
