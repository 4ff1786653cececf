import { conversationOf, type Routine } from '../../../bridge/routines';
import { FAILURES } from '../../../bridge/shared/failures';
import { messageOf } from '../../../bridge/shared/message-of';
import { type RunnableSkill, runningSkillText } from '../../../bridge/shared/running-skill';
import { isStopIntent } from '../../../bridge/shared/stop-intent';
import { accepted } from '../../app/answers';
import { Observable } from '../../app/observable';
import { Activity } from './activity';
import { AgentEvents } from './agent-events';
import type { StagedAttachment } from './attachments/staging';
import { Composer } from './composer';
import { Connection } from './connection';
import { Conversations } from './conversations';
import { searchMessages } from './messages/message-search';
import {
  createStatusMessage,
  createUserMessage,
  endUnfinished,
  interrupt,
} from './messages/messages';
import { Notifications } from './notifications';
import { Sending } from './sending';
import { Setup } from './setup';
import type { Sound } from './sounds';
import { ConversationStorage, initializeStorage } from './storage/storage';
import type { Stores } from './storage/unchangeable';
import type { Surroundings } from './surroundings';
import { Titles } from './titles';
import { Transcripts } from './transcripts';
import { onWakeUp } from './wake-up';
import { JobProgress } from './work/job-progress';
import { Projects } from './work/projects';

const STORAGE_FULL =
  "Your conversations can't be kept at the moment: this computer may have no room left. Copy what you need from new messages: they may be gone after you quit.";

/** All that a signed-in user's conversations need, wired together. */
export class Chat {
  readonly conversations: Conversations;
  readonly transcripts: Transcripts;
  readonly activity: Activity;
  readonly jobs: JobProgress;
  readonly connection: Connection;
  readonly projects: Projects;
  readonly setup: Setup;
  readonly composer: Composer;
  readonly notifications: Notifications;
  /** The conversation on the screen, if one is. */
  readonly watched = new Observable<string | undefined>(undefined);

  /** The message that the reader is on the way to. */
  readonly sought = new Observable<{ messageId?: string } | undefined>(undefined);

  private readonly agentEvents: AgentEvents;
  private readonly sending: Sending;
  private isStorageFull = false;

  constructor(
    readonly userId: string,
    readonly surroundings: Surroundings,
    kept: Stores = surroundings,
  ) {
    const { api, storage, clock } = surroundings;
    initializeStorage(kept.storage, kept.archive);
    const stored = new ConversationStorage(kept.storage, kept.archive, userId, () =>
      // Not at once: the notice is a message too, and this may be the very first save.
      clock.after(0, () => this.tellStorageFull()),
    );
    this.transcripts = new Transcripts(
      stored,
      clock,
      (conversationId) =>
        this.conversations.activeConversationId.value === conversationId ||
        this.isAtWork(conversationId),
    );
    this.conversations = new Conversations(stored, this.transcripts, clock);
    this.jobs = new JobProgress(this.conversations, clock, (conversationId, job) =>
      this.projects.followJob(conversationId, job),
    );
    const titles = new Titles(api);
    this.projects = new Projects({
      api,
      storage: stored,
      clock,
      conversations: this.conversations,
      transcripts: this.transcripts,
      jobs: this.jobs,
      titles,
    });
    this.activity = new Activity(this.jobs, clock, {
      onIdle: (conversationId) => {
        this.endUnfinished(conversationId);
        this.projects.settle(conversationId);
      },
      onNoReply: (conversationId) => this.sending.tellError(conversationId, this.whyNoReply()),
    });
    this.agentEvents = new AgentEvents(this.conversations, this.transcripts, clock, {
      onHeard: (conversationId, isWriting) => this.activity.heard(conversationId, isWriting),
      onReply: (conversationId) => this.isWatched(conversationId) && this.playSound('receive'),
      onSilentEnd: (conversationId) => this.sending.tellError(conversationId, FAILURES.agentMute),
      onRun: (conversationId, runId, news) => this.projects.followRun(conversationId, runId, news),
    });
    this.sending = new Sending({
      api,
      conversations: this.conversations,
      transcripts: this.transcripts,
      activity: this.activity,
      titles,
      clock,
    });
    this.connection = new Connection(api, clock);
    this.setup = new Setup(api, storage, clock, userId);
    this.composer = new Composer({
      files: surroundings.files,
      clock,
      storage: stored,
      activeConversationId: this.conversations.activeConversationId,
      connection: this.connection.status,
      working: this.activity.working,
      playSound: (kind) => this.playSound(kind),
      send: this.send,
    });
    this.notifications = new Notifications({
      api,
      storage,
      clock,
      userId,
      settings: surroundings.settings,
      projects: this.projects.all,
      watched: this.watched,
      isWatched: (conversationId) => this.isWatched(conversationId),
    });
  }

  /** Brings everything to life until the returned function is called. */
  start(): () => void {
    const { api, clock, page, skills } = this.surroundings;
    skills.openFor(this.userId);
    if (!this.conversations.activeConversationId.value) this.conversations.create();
    const save = () => {
      this.transcripts.saveAll();
      this.projects.save();
      this.composer.save();
    };
    const { all, activeConversationId } = this.conversations;
    const ends = [
      api.cron.onConversation(({ id, name }) => this.conversations.ensure(id, name)),
      api.onMessage(this.agentEvents.onMessage),
      api.onToolCall(this.agentEvents.onToolCall),
      this.followRuns(),
      this.jobs.listen(api),
      all.subscribe(() => this.projects.keepOnly((id) => Boolean(this.conversations.find(id)))),
      this.activity.listen(),
      activeConversationId.subscribe(() => this.transcripts.letGo()),
      this.activity.working.subscribe(() => this.transcripts.letGo()),
      this.composer.listen(),
      this.notifications.listen(),
      this.connection.status.subscribe(() => this.followConnection()),
      this.connection.listen(),
      this.setup.listen(),
      onWakeUp(page, clock, () => void this.connection.reconnect()),
      page.on('hidden', save),
      page.on('leaving', save),
    ];
    return () => {
      for (const end of ends) end();
      save();
    };
  }

  /** Finds a text in all conversations. */
  readonly search = (query: string, signal?: AbortSignal) =>
    searchMessages(query, this.conversations.all.value, this.transcripts.peek, signal);

  /** Opens a conversation at one of its messages, the first unless told otherwise. */
  readonly showMessage = (conversationId: string, messageId?: string): void => {
    this.conversations.switchTo(conversationId);
    this.sought.set({ messageId });
  };

  /**
   * Sends a text with its files in the open conversation, or runs a skill there, which a text may call
   * by its shortcut. While the agent is at work, a text that asks for it stops that. Resolves false when the
   * message was refused: the transcript then says why, and the composer has the message or offers the skill.
   */
  readonly send = async (
    message: string | RunnableSkill,
    attachments: readonly StagedAttachment[] = [],
  ): Promise<boolean> => {
    const conversationId = this.conversations.activeConversationId.value;
    const text = typeof message === 'string' ? message : runningSkillText(message);
    if (!text.trim() && attachments.length === 0) return false;
    if (!conversationId) {
      console.warn('[App] handleSendMessage called without activeConversationId — skipping send');
      return false;
    }
    if (isStopIntent(text) && this.isAtWork(conversationId)) {
      this.transcripts.add(conversationId, createUserMessage(text, this.surroundings.clock.now()));
      await this.stop(conversationId);
      return true;
    }
    let skill = typeof message === 'string' ? undefined : message;
    if (text.trim().startsWith('/')) skill = await this.surroundings.skills.called(text);
    this.projects.attend(conversationId);
    const said = skill ? runningSkillText(skill) : text;
    const isSent = await this.sending.send(conversationId, said, attachments);
    if (skill?.id && isSent) this.surroundings.skills.countRun(skill.id);
    if (!isSent) this.composer.giveBack(conversationId, skill ?? text, attachments);
    return isSent;
  };

  /**
   * Sends what is asked outside the chat: in the open conversation, unless the agent is at work there or the
   * question begins something else.
   */
  readonly ask = (message: string | RunnableSkill, isApart = false): Promise<boolean> => {
    const conversationId = this.conversations.activeConversationId.value;
    if (isApart || (conversationId && this.isAtWork(conversationId))) this.conversations.create();
    return this.send(message);
  };

  /** Runs a routine now, in its own conversation, and opens that. */
  readonly runRoutine = async ({ id, name }: Routine): Promise<void> => {
    const conversationId = conversationOf(id);
    this.conversations.ensure(conversationId, name);
    this.conversations.switchTo(conversationId);
    try {
      const { result } = await accepted(this.surroundings.api.cron.runNow(id));
      if (!result.success) throw new Error(result.error);
    } catch (error) {
      this.sending.tellError(conversationId, messageOf(error));
    }
  };

  /** Stops the agent in a conversation, the open one unless told otherwise. */
  readonly stop = async (
    conversationId = this.conversations.activeConversationId.value,
  ): Promise<void> => {
    if (!conversationId) return;
    const reply = this.projects.replyAtWork(conversationId);
    const letGoOn = this.agentEvents.stop(conversationId);
    this.activity.stop(conversationId);
    this.endUnfinished(conversationId);
    try {
      await accepted(this.surroundings.api.abortAgent(conversationId));
      this.projects.stop(conversationId);
      if (reply) this.transcripts.change(conversationId, (messages) => interrupt(messages, reply));
    } catch (error) {
      console.error('[App] The agent could not be stopped:', error);
      letGoOn();
    }
  };

  /** Plays one of the application's tones, unless the user wants none. */
  playSound(kind: Sound): void {
    const { settings, playSound } = this.surroundings;
    if (settings(this.userId).soundEnabled) playSound(kind);
  }

  private isAtWork(conversationId: string): boolean {
    return this.activity.working.value.has(conversationId);
  }

  private isWatched(conversationId: string): boolean {
    return this.watched.value === conversationId && this.surroundings.page.isVisible();
  }

  /** Ends the page as well, which is loaded anew without a user. */
  readonly signOut = async (): Promise<void> => {
    // Nobody's agent works on under the next user's name.
    for (const conversationId of this.activity.working.value) void this.stop(conversationId);
    await accepted(this.surroundings.api.auth.logout());
    await this.connection.disconnect();
  };

  private followRuns(): () => void {
    const { api } = this.surroundings;
    let isTold = false;
    const end = api.onTaskRunningState(({ runningTaskIds }) => {
      isTold = true;
      this.activity.setRunning(runningTaskIds);
    });
    // The page may have been loaded while agents were at work.
    api.getRunningTasks().then(
      ({ runningTaskIds }) => isTold || this.activity.setRunning(runningTaskIds),
      (error) => console.warn('[App] Could not ask what is running:', error),
    );
    return () => {
      isTold = true;
      end();
    };
  }

  private endUnfinished(conversationId: string): void {
    if (this.conversations.find(conversationId))
      this.transcripts.change(conversationId, endUnfinished);
  }

  private whyNoReply(): string {
    return this.connection.status.value === 'connected'
      ? FAILURES.agentStuck
      : FAILURES.noConnection;
  }

  private followConnection(): void {
    const { status } = this.connection;
    if (status.value !== 'connected') return;
    // The page may have been loaded after the connection stood, and have heard of nothing missed.
    this.surroundings.api.cron.start().catch((error) => console.warn('[Cron]', error));
    const conversationId = this.conversations.activeConversationId.value;
    if (!conversationId) return;
    // Nothing but complaints from the time without a connection.
    this.transcripts.change(conversationId, (messages) =>
      messages.length > 0 && messages.every(({ type }) => type === 'status') ? [] : messages,
    );
  }

  private tellStorageFull(): void {
    const conversationId = this.conversations.activeConversationId.value;
    if (this.isStorageFull || !conversationId) return;
    // Until something is said there, nothing is lost.
    if (this.transcripts.of(conversationId).value.every(({ type }) => type === 'status')) return;
    this.isStorageFull = true;
    this.transcripts.add(
      conversationId,
      createStatusMessage(STORAGE_FULL, 'error', this.surroundings.clock.now()),
    );
  }
}
