import type { AgentMessageEvent, ToolCallEvent } from '../../../bridge/agent';
import { FAILURES } from '../../../bridge/shared/failures';
import { wasStopped } from '../../../bridge/shared/was-stopped';
import type { SafeSend } from '../../shell/channels';
import { debugLog, traceLog } from '../../shell/debug-log';
import { briefText } from '../brief-json';
import type { GatewayEmitter } from '../gateway/gateway-events';
import { makeRoom } from '../make-room';
import type { LongJobs } from '../progress/long-jobs';
import { AgentText } from './agent-text';
import { isConversationId, type RunRegistry } from './run-registry';

export interface ForwardingDeps {
  jobs: LongJobs;
  registry: RunRegistry;
  send: SafeSend;
  isGatewayReady(): boolean;
  /** Lets the gateway call the model again after failures. */
  clearModelCooldown(): void;
  /** Hears the agent's whole answer in a conversation. */
  onAnswer(conversationId: string, text: string): void;
}

/** Brings what the agent says and does to the page, each event to the conversation it belongs to. */
export class EventForwarding {
  private readonly texts = new Map<string, AgentText>();
  private readonly orphans = new Set<string>();
  /** Runs that ended with their gateway. */
  private readonly lost = new Set<string>();

  constructor(private readonly deps: ForwardingDeps) {}

  /** Several features listen to the same client; this one is put on it first. */
  listenTo(client: GatewayEmitter & { isConnected(): boolean }): void {
    const { send, registry } = this.deps;
    // A run can end unheard, while the connection is away for a moment.
    registry.onExpired = (conversationId) => this.deps.jobs.noteRunEnd(conversationId);
    client.on('message', (event) => this.forwardMessage(event));
    client.on('tool-call', (event) => this.forwardToolCall(event));
    client.on('connected', () => {
      registry.doubtRuns();
      this.deps.jobs.noteConnected();
      send('agent:status', { connected: true });
    });
    client.on('disconnected', () => this.handleDisconnect());
    client.on('error', ({ message }) => {
      if (!client.isConnected()) return;
      send('agent:message', { type: 'error', content: `Connection error: ${message}` });
    });
  }

  private forwardMessage(event: AgentMessageEvent): void {
    const { type, runId } = event;
    const conversationId = this.conversationOf(event);
    if (!conversationId) return;

    const content = this.readText(event, conversationId);
    if (type === 'progress' && !content.trim()) return;
    if (type !== 'error') this.deps.jobs.noteText(conversationId, content);
    if (type === 'error' && /all models failed|cooldown/i.test(content)) {
      console.log('[AuthCooldown] Detected cooldown error — clearing as safety net');
      this.deps.clearModelCooldown();
    }
    if (type === 'result' && content) this.deps.onAnswer(conversationId, content);
    // While a text grows, the gateway's raw event only holds it a second time.
    const data = type === 'progress' ? undefined : event.data;
    this.deps.send('agent:message', { ...event, content, sessionKey: conversationId, data });

    if (type === 'progress') return;
    debugLog(`[IPC] Agent run ended: type=${type} runId=${runId}`);
    if (!runId) return;
    this.texts.delete(runId);
    if (type === 'error') this.deps.registry.releaseFailed(runId);
    else this.deps.registry.release(runId);
    this.deps.jobs.noteRunEnd(conversationId, wasStopped(event) ? 'stopped' : 'disconnected');
  }

  private conversationOf({ type, runId, sessionKey }: AgentMessageEvent): string | undefined {
    if (!runId) return isConversationId(sessionKey) ? sessionKey : undefined;
    // A last word can still come out of a socket whose other end is gone.
    if (this.lost.has(runId)) return undefined;
    // What was still on its way when the user stopped the run would only look like work.
    if (type === 'progress' && this.deps.registry.wasStopped(runId)) return undefined;
    const conversationId = this.deps.registry.resolve(runId, sessionKey);
    // A session that has a name is the agent's own, where routines run.
    if (!conversationId && !sessionKey && !this.orphans.has(runId)) {
      console.warn('[TaskRuns] Dropping orphan message', {
        runId,
        type,
        sessionKey,
      });
      makeRoom(this.orphans);
      this.orphans.add(runId);
    }
    return conversationId;
  }

  /** The text for the user's eyes. The progress that it carried goes to the page on its own. */
  private readText({ type, runId, content }: AgentMessageEvent, conversationId: string): string {
    if (!content) return '';
    const known = runId ? this.texts.get(runId) : undefined;
    const reader = known ?? new AgentText(conversationId);
    if (runId && !known) {
      makeRoom(this.texts);
      this.texts.set(runId, reader);
    }
    const { text, signals } = reader.read(content, type !== 'progress');
    for (const signal of signals) this.deps.jobs.noteSignal(signal);
    return text;
  }

  private forwardToolCall(event: ToolCallEvent): void {
    const { runId, tool, input, output } = event;
    const { registry } = this.deps;
    if (registry.wasStopped(runId)) return;
    traceLog(
      `[LeadProgress] Tool-call: tool=${tool} input=${briefText(input, 200)} output=${briefText(output, 200)}`,
    );
    // The gateway's tool stream doesn't say whose run it is. A tool may answer after its run has failed.
    const conversationId = registry.find(runId, event.sessionKey) ?? event.sessionKey;
    // First, so that the page knows whose job it is.
    this.deps.send('agent:tool-call', { ...event, sessionKey: conversationId });
    if (isConversationId(conversationId)) this.deps.jobs.noteToolCall(conversationId, event);
  }

  /** The gateway has ended, and with it whatever it was at: say so where someone waits. */
  endLostRuns(): void {
    for (const { runId, conversationId, isUnwanted } of this.deps.registry.gatewayRuns()) {
      this.texts.delete(runId);
      makeRoom(this.lost);
      this.lost.add(runId);
      const content = FAILURES.agentInterrupted;
      // Nobody waits for what was to be stopped.
      if (!isUnwanted)
        this.deps.send('agent:message', {
          type: 'error',
          content,
          runId,
          sessionKey: conversationId,
        });
      this.deps.registry.release(runId);
      this.deps.jobs.noteRunEnd(conversationId);
    }
  }

  private handleDisconnect(): void {
    this.deps.send('agent:status', { connected: false });
    // A gateway that is still there goes on with its runs, and they come back with the connection.
    if (!this.deps.isGatewayReady()) this.endLostRuns();
    this.deps.jobs.noteRunEnd();
  }
}
