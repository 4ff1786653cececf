import type { RouterTurn, WireAttachment } from '../../../bridge/agent';
import type { Done } from '../../../bridge/results';
import { readRunningSkill } from '../../../bridge/shared/running-skill';
import { isStopIntent } from '../../../bridge/shared/stop-intent';
import type { SafeSend } from '../../shell/channels';
import { outcomeOf } from '../../shell/outcome';
import type { GatewayClient } from '../gateway/gateway-client';
import type { LongJobs } from '../progress/long-jobs';
import type { ChatRouteDecision, RouterQuestion } from './chat-router';
import { streamRouterReply } from './router-reply';
import type { RunRegistry } from './run-registry';
import type { SkillManifestEntry } from './skill-manifest';

export interface ChatTurnsDeps {
  client: Pick<GatewayClient, 'sendMessage' | 'generateRunId' | 'abortAgent'>;
  registry: RunRegistry;
  send: SafeSend;
  /** Sees to it that the model can be called as the signed-in user. */
  freshenSignIn(): Promise<void>;
  /** Makes the gateway ready to answer for this conversation; may have to wait for it. */
  prepareGateway(conversationId: string, calledOff: AbortSignal): Promise<void>;
  getSkillManifest(): SkillManifestEntry[];
  classify(question: RouterQuestion): Promise<ChatRouteDecision>;
  /** What the agent has started in the conversations, and goes on without it. */
  jobs: Pick<LongJobs, 'isAtWork' | 'stop'>;
  /** Hears what the user wrote, before the agent gets it. */
  onUserMessage(conversationId: string, text: string): void;
}

/** A message on its way to its run, until the user stops it. */
class SendingTurn {
  private readonly abort = new AbortController();
  readonly stopped = this.abort.signal;

  constructor(readonly conversationId: string) {}

  stop(): void {
    this.abort.abort();
  }
}

/** Takes the user's messages to the router or the agent, and stops what they started. */
export class ChatTurns {
  private readonly sendings = new Set<SendingTurn>();

  constructor(private readonly deps: ChatTurnsDeps) {}

  send(
    text: string,
    conversationId: string,
    history: RouterTurn[] = [],
    priorContext = '',
  ): Promise<Done> {
    return this.deliver(text, conversationId, async (sending) => {
      // The router knows no skills: it could only answer in their place.
      const isForAgent = readRunningSkill(text) !== undefined;
      const reply = isForAgent ? undefined : await this.askRouter(text, conversationId, history);
      if (sending.stopped.aborted) return;
      if (reply) return streamRouterReply(this.deps, conversationId, reply);
      this.deps.onUserMessage(conversationId, text);
      await this.run(priorContext + text, sending);
    });
  }

  sendWithAttachments(
    text: string,
    attachments: WireAttachment[],
    conversationId: string,
  ): Promise<Done> {
    return this.deliver(text, conversationId, (sending) => this.run(text, sending, attachments));
  }

  /**
   * Stops a conversation: its runs, messages that have none yet, and jobs that go on after one. Without
   * an id these are the agent's own session and all jobs.
   */
  stop(id?: string): Promise<Done> {
    const { client, registry, jobs } = this.deps;
    return outcomeOf(async () => {
      const conversationId = id ?? 'main';
      const wasBusy = this.isAtWork(conversationId);
      for (const sending of this.sendings)
        if (sending.conversationId === conversationId) sending.stop();
      registry.clearPendingSend(conversationId);
      registry.markUnwanted(conversationId);
      // What has not reached the agent ends here, be the agent within reach or not.
      const isAtAgent = registry.gatewayRuns().some((run) => run.conversationId === conversationId);
      if (isAtAgent || !wasBusy) await client.abortAgent(conversationId);
      registry.releaseConversation(conversationId);
      jobs.stop('stopped', id);
    });
  }

  /** The agent has become another user's: what was still on its way to it must not reach theirs. */
  callOff(): void {
    for (const sending of this.sendings) {
      sending.stop();
      this.deps.registry.clearPendingSend(sending.conversationId);
    }
  }

  /** Stops a conversation's work and tells the agent what became of it. */
  async stopAndTell(conversationId: string, message: string): Promise<Done> {
    const stopped = await this.stop(conversationId);
    return stopped.success ? this.tell(conversationId, message) : stopped;
  }

  /** Says something to the agent in a conversation, on the application's own behalf. */
  tell(conversationId: string, message: string, runId?: string): Promise<Done> {
    const text = `[SYSTEM] ${message}`;
    return this.deliver(text, conversationId, (sending) => this.run(text, sending, [], runId));
  }

  /**
   * Has the agent work in a conversation without a message of the user's. Whoever asks names the run
   * and so can follow it from its beginning.
   */
  async ask(conversationId: string, prompt: string, runId: string): Promise<Done> {
    let isStopped = false;
    const result = await this.deliver(prompt, conversationId, async (sending) => {
      await this.run(prompt, sending, [], runId);
      isStopped = sending.stopped.aborted;
    });
    return isStopped ? failure('Stopped.') : result;
  }

  private isAtWork(conversationId: string): boolean {
    return this.deps.registry.isBusy(conversationId) || this.deps.jobs.isAtWork(conversationId);
  }

  private async deliver(
    text: string,
    conversationId: string,
    go: (sending: SendingTurn) => Promise<void>,
  ): Promise<Done> {
    const { registry, freshenSignIn } = this.deps;
    if (!conversationId) return failure('prepareSend requires a sessionKey (task id)');
    if (isStopIntent(text) && this.isAtWork(conversationId)) return this.stop(conversationId);

    const sending = new SendingTurn(conversationId);
    this.sendings.add(sending);
    registry.addPendingSend(conversationId);
    const result = await outcomeOf(async () => {
      await freshenSignIn();
      if (!sending.stopped.aborted) await go(sending);
    });
    this.sendings.delete(sending);
    const another = [...this.sendings].some((other) => other.conversationId === conversationId);
    if (!result.success && !another) registry.clearPendingSend(conversationId);
    return result;
  }

  /** The router's own answer; nothing when the message is for the agent. */
  private async askRouter(
    text: string,
    conversationId: string,
    history: RouterTurn[],
  ): Promise<string | undefined> {
    try {
      const manifest = this.deps.getSkillManifest();
      if (manifest.length === 0) return undefined;
      const { needsSkill, reply, hintedSkills, elapsedMs } = await this.deps.classify({
        text,
        manifest,
        history,
        conversationId,
      });
      const hints = hintedSkills?.length ? ` hints=${hintedSkills.join(',')}` : '';
      console.log(`[ChatRouter] needs_skill=${needsSkill} elapsed=${elapsedMs}ms${hints}`);
      return needsSkill ? undefined : reply;
    } catch (error) {
      const { message } = error as Error;
      console.warn('[ChatRouter] classification errored, falling through to Moltbot:', message);
      return undefined;
    }
  }

  /** Starts a run. It is bound first, since its events may come before the gateway's answer. */
  private async run(
    text: string,
    sending: SendingTurn,
    attachments?: WireAttachment[],
    runId = this.deps.client.generateRunId(),
  ) {
    const { client, registry, prepareGateway } = this.deps;
    const { conversationId, stopped } = sending;
    await prepareGateway(conversationId, stopped);
    if (stopped.aborted) return;
    registry.bind(runId, conversationId);
    try {
      await client.sendMessage(text, conversationId, attachments, runId);
    } catch (error) {
      registry.release(runId);
      throw error;
    }
  }
}

function failure(error: string): Done {
  return { success: false, error };
}
