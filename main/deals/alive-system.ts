/*
 * Joins deals, outcomes, playbook, pipelines, router and feed into one object that is set up on
 * first use and ended once. An event is checked, queued in the gateway, and from there recorded in
 * its deal, told to the user and made into a feed card by separate handlers. Taking events or
 * outcomes and giving context begin with initialize, which does its work once and throws after
 * end. The attention counts are a snapshot, so events handled later don't show in them until
 * refreshSystemState runs.
 */
import type { DealSessionQuery, GtmEvent, OutcomeContext } from '../../bridge/deals';
import type { SafeSend } from '../shell/channels';
import { BUILT_IN_PIPELINES } from './built-in-pipelines';
import { DealSessionManager } from './deal-session-manager';
import { DealStore } from './deal-store';
import { EventGateway } from './event-gateway';
import { getEventDetail, getEventHeadline, shouldNotify } from './event-texts';
import { readEvent } from './events';
import { FeedManager } from './feed-manager';
import { type ExtractEntities, passOnKnowledge } from './knowledge-sources';
import { OutcomeLogger } from './outcome-logger';
import { OutputRouter } from './output-router';
import { type AgentExecutor, PipelineOrchestrator } from './pipeline-orchestrator';
import { PlaybookUpdater } from './playbook-updater';
import { SessionRouter } from './session-router';
import { generateSmartNotification, isSmartNotificationEvent } from './smart-notification';

export interface AliveDeps {
  /** Where they are kept. */
  files: Record<'sessions' | 'outcomes' | 'playbook', string>;
  send: SafeSend;
  execute: AgentExecutor;
  freeMailDomains: ReadonlySet<string>;
  /**
   * Without it no handler for knowledge is registered, and events are handled all the same.
   */
  extractEntities?: ExtractEntities;
  /**
   * Only the router gets this clock; the deals, outcomes and playbook are built without it.
   */
  now?: () => Date;
}

/**
 * What the agent remembers of every deal. Events go through here into the deals, to the user and into
 * the feed; outcomes become a playbook; pipelines put the agent to work in stages.
 */
export class AliveSystem {
  readonly deals: DealSessionManager;
  readonly outcomes: OutcomeLogger;
  readonly playbook: PlaybookUpdater;
  readonly pipelines: PipelineOrchestrator;
  readonly router: OutputRouter;
  readonly feed = new FeedManager();
  readonly gateway = new EventGateway();
  private isReady = false;
  private isOver = false;
  /**
   * All zero until the first count, and they stay so when the deals can't be opened at start.
   */
  private attention = { stale: 0, highActivity: 0, recentReplies: 0, pendingDigest: 0 };

  constructor(private readonly deps: AliveDeps) {
    const { files, freeMailDomains, execute, now } = deps;
    // The manager and the session router share one store, so both look at the same sessions.
    const store = new DealStore(files.sessions);
    this.deals = new DealSessionManager(store, new SessionRouter(store, freeMailDomains));
    this.outcomes = new OutcomeLogger(files.outcomes);
    this.playbook = new PlaybookUpdater(files.playbook, this.outcomes);
    this.pipelines = new PipelineOrchestrator(execute);
    for (const pipeline of BUILT_IN_PIPELINES) this.pipelines.registerPipeline(pipeline);
    this.router = this.createRouter(now);
    this.registerHandlers();
  }

  isInitialized = () => this.isReady;

  /** Reads what is kept. Deals that can't be opened hold nothing else up: their next use tries again. */
  initialize(): void {
    // Asked before isReady, so that a system already in use refuses too once it has ended.
    if (this.isOver) throw new Error('These deals are those of a user who has left');
    if (this.isReady) return;
    try {
      this.refreshSystemState(this.deals.initialize());
    } catch (error) {
      console.error('[AliveSystem] Deal sessions init failed:', error);
    }
    // Errors are not caught from here on: if one is thrown, isReady stays false and the next use
    // goes through all the steps again.
    this.outcomes.initialize();
    this.playbook.initialize();
    this.isReady = true;
    console.log('[AliveSystem] Initialized');
    if (!this.deps.extractEntities) {
      console.log(
        '[AliveSystem] No knowledge graph: events are not searched for people and companies',
      );
    }
  }

  /** The files are another user's now: whatever still waits here must not reach them, or their agent. */
  end(): void {
    // Nothing sets this back, so the next user needs an AliveSystem of their own.
    this.isOver = true;
    this.gateway.clearQueue();
    this.outcomes.end();
    this.pipelines.cancelAll();
  }

  /** Takes what a producer hands in; refuses in a sentence what can't be recorded. */
  processEvent(event: unknown): void {
    this.initialize();
    // initialize only logs when the deals can't be opened. This second call lets the error reach
    // the producer, before an event is queued that could not be recorded.
    this.deals.initialize();
    this.gateway.ingest(readEvent(event));
  }

  /** What an agent should know: the playbook, and how many deals needed attention at start. */
  getContextForPrompt(): string {
    this.initialize();
    const { recentReplies, highActivity, stale, pendingDigest } = this.attention;
    // A count of zero gives false, which the filter drops. With 2 recent replies and 1 stale deal,
    // two lines remain; with none, the heading goes as well and the text is the playbook and a
    // line break.
    const items = [
      recentReplies > 0 && `- **${recentReplies}** deals with recent replies`,
      highActivity > 0 && `- **${highActivity}** deals with high activity`,
      stale > 0 && `- **${stale}** stale deals need follow-up`,
    ].filter(Boolean);
    return [
      this.playbook.getPlaybookForPrompt(),
      '',
      ...(items.length > 0 ? ['## Items Needing Attention', ...items, ''] : []),
      ...(pendingDigest > 0 ? [`*${pendingDigest} notifications pending in daily digest*`] : []),
    ].join('\n');
  }

  getDealContext(query: DealSessionQuery): string {
    this.initialize();
    const session = this.deals.getSession(query);
    return session ? this.deals.getContextForPrompt(session.id) : '';
  }

  async logOutcome(actionType: string, outcome: string, context: OutcomeContext): Promise<void> {
    // Inside an async method, the error after end comes as a rejected promise, not as a throw at
    // the call.
    this.initialize();
    await this.outcomes.logOutcome(actionType, outcome, context);
  }

  updatePlaybook(): void {
    this.initialize();
    this.playbook.updatePlaybook();
  }

  /** Counts anew what the context tells. */
  refreshSystemState(sessions = this.deals.getAllSessions()): void {
    const { stale, highActivity, recentReplies } = this.deals.getSessionsNeedingAttention(sessions);
    this.attention = {
      stale: stale.length,
      highActivity: highActivity.length,
      recentReplies: recentReplies.length,
      pendingDigest: this.router.getDigestQueue().length,
    };
  }

  private createRouter(now?: () => Date): OutputRouter {
    const { send } = this.deps;
    return new OutputRouter(
      {
        onToast: ({ headline, detail, event, actionUrl }) =>
          send('alive:notification', {
            type: 'toast',
            headline,
            detail,
            urgency: event.urgency,
            actionUrl,
          }),
        onActivity: ({ event, headline, detail, timestamp }) =>
          send('alive:activity', {
            type: event.type,
            headline,
            detail,
            timestamp,
            sessionId: event.sessionId,
          }),
        onDigest: (digest) => send('alive:digest', digest),
      },
      now,
    );
  }

  /** Recording comes first: only what is recorded is told. */
  private registerHandlers(): void {
    const { extractEntities } = this.deps;
    this.gateway.registerGlobalHandler((event) => {
      // If this throws, notify is not reached, so a repeated attempt does not tell the user twice.
      this.deals.processEvent(event);
      this.notify(event);
    });
    this.gateway.registerGlobalHandler((event) => this.addFeedCard(event));
    if (extractEntities) {
      // Not awaited: the gateway neither waits for the search nor repeats it when its promise
      // fails.
      this.gateway.registerGlobalHandler((event) => void passOnKnowledge(event, extractEntities));
    }
  }

  /** The event is recorded by now, and a page that can't be told must not have that repeated. */
  private notify(event: GtmEvent): void {
    // What stops here makes no toast, no activity and no digest entry, but its feed card comes
    // from another handler.
    if (!shouldNotify(event)) return;
    try {
      this.router.route(event, getEventHeadline(event), getEventDetail(event));
    } catch (error) {
      console.error('[AliveSystem] Notification failed:', error);
    }
  }

  private addFeedCard(event: GtmEvent): void {
    try {
      if (isSmartNotificationEvent(event.type)) {
        generateSmartNotification(event, this.feed);
        // Without this return the event would get a second, plain card.
        return;
      }
      const { source_panel: panel, entity_ids: entityIds } = event.payload;
      // The payload is spread last, so its own fields win: a webinar with the payload title "Q3
      // demo" is shown under that title, not as "webinar Event".
      this.feed.generateFromEvent(event.type, {
        title: getEventHeadline(event),
        detail: getEventDetail(event),
        panel,
        entityIds,
        ...event.payload,
      });
    } catch (error) {
      console.error('[AliveSystem] Feed event card failed:', error);
    }
  }
}
