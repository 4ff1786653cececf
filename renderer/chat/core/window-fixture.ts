/*
 * Plays everything around a `Chat` in memory, so that a whole window can be driven without a
 * browser or a main process. `TestWindow` builds the fakes, hands them to a real `Chat` and starts
 * it within its constructor. Calls from the chat go through `FakeMain.api`, which records some of
 * them and replies from `answers`; `emit` carries events the other way. Storage and archive are
 * passed in, so giving the same two to a second window plays a restart.
 */
import type { BridgeApi, BridgeEvents } from '../../../bridge';
import type { AgentMessageEvent } from '../../../bridge/agent';
import { FakeClock, settled } from '../../../bridge/shared/clock-fixture';
import type { OnboardingPayload } from '../../../bridge/user';
import { readAppSettings } from '../../app/app-settings';
import type { KnownSkill } from '../../skills';
import { Chat } from './chat';
import type { Archive } from './storage/archive';
import type { KeyValueStore, Page, PageEvent } from './surroundings';

export { settled };

/**
 * Keeps texts in one map and the number of the save that wrote each in another; both must change
 * together, or `savedAfter` would name keys that are gone.
 */
export class FakeArchive implements Archive {
  readonly entries = new Map<string, string>();
  private readonly saves = new Map<string, number>();
  get = async (key: string) => this.entries.get(key);
  put = async (key: string, text: string, save = 0) => {
    this.entries.set(key, text);
    // Setting a key that a map already has leaves it at its old place. Deleting it first moves it
    // to the end, so `saves` runs from the oldest write to the newest.
    this.saves.delete(key);
    this.saves.set(key, save);
  };
  clear = async () => {
    this.entries.clear();
    this.saves.clear();
  };
  /**
   * The bound itself is left out: after saves 1, 2 and 3, `savedAfter(2)` gives only the key of
   * save 3. What was put without a number counts as save 0, so `savedAfter(0)` passes over it.
   */
  savedAfter = async (after: number) => new Map([...this.saves].filter(([, save]) => save > after));
}

export class FakeStorage implements KeyValueStore {
  readonly entries = new Map<string, string>();
  /** How many characters fit in. */
  room = Number.POSITIVE_INFINITY;

  get length() {
    return this.entries.size;
  }
  key(index: number) {
    // Keys stand in the order in which they were first set, and an index out of range gives null,
    // as in the browser's storage. Removing a key shifts those after it, so a loop that removes
    // while it counts up would skip some.
    return [...this.entries.keys()][index] ?? null;
  }
  getItem(key: string) {
    return this.entries.get(key) ?? null;
  }
  setItem(key: string, value: string) {
    // Only values count towards `room`, not keys, and a value that replaces another counts by its
    // difference. With room for 10 and 8 used, turning a text of 3 characters into one of 5 just
    // fits; one of 6 throws and leaves the old text in place. A change that does not grow passes
    // even when the storage is over its room.
    const growth = value.length - (this.entries.get(key)?.length ?? 0);
    const used = [...this.entries.values()].reduce((sum, { length }) => sum + length, 0);
    if (growth > 0 && used + growth > this.room) throw new Error('QuotaExceededError');
    this.entries.set(key, value);
  }
  removeItem(key: string) {
    this.entries.delete(key);
  }
}

/** The main process's side of the bridge, as a test plays it. */
export class FakeMain {
  /**
   * The arguments of each call, noted before the answer is given, so a send that is made to fail
   * shows up here too.
   */
  readonly sent: Parameters<BridgeApi['sendMessage']>[] = [];
  readonly sentFiles: Parameters<BridgeApi['sendMessageWithAttachments']>[] = [];
  readonly aborted: (string | undefined)[] = [];
  /** What was asked of the agent about its projects, and in which conversation. */
  readonly projects: [wish: string, conversationId: string, request?: string][] = [];
  /** Replace any of these to play a fault. */
  readonly answers = {
    connect: (async () => ({ success: true })) as BridgeApi['connect'],
    checkHealth: async () => true,
    sendMessage: (async () => ({ success: true })) as BridgeApi['sendMessage'],
    abortAgent: (async () => ({ success: true })) as BridgeApi['abortAgent'],
    getRunningTasks: async () => ({ runningTaskIds: [] as string[] }),
    mediaSave: (async (base64) => {
      // The hash is made from the content, so the same file gets the same hash and a test can
      // foretell it.
      return { success: true, hash: `hash of ${base64}`, ext: 'png', width: 40, height: 30 };
    }) as BridgeApi['mediaSave'],
    project: (async () => ({ success: true })) as BridgeApi['pauseProject'],
    summarizeTask: (async () => ({
      success: false,
      error: 'none',
    })) as BridgeApi['summarizeTask'],
    runNow: (async () => ({
      success: false,
      error: 'Gateway not connected',
    })) as BridgeApi['cron']['runNow'],
    getProfile: (async () => ({
      success: true,
      profile: { onboarding_completed: true },
    })) as BridgeApi['user']['getProfile'],
    saveOnboardingData: (async () => ({
      success: true,
    })) as BridgeApi['user']['saveOnboardingData'],
  };
  /**
   * By channel. Each `api` object that is handed out registers here, so `emit` reaches listeners
   * whichever of them they came through.
   */
  private readonly listeners = new Map<string, Set<(payload: unknown) => void>>();

  /** Sends an event to the page. */
  emit<C extends keyof BridgeEvents>(channel: C, payload: BridgeEvents[C]): void {
    // Listeners run at once, within the call; what they start asynchronously is still open when
    // `emit` returns. A channel that nobody listens to is passed over.
    for (const listener of this.listeners.get(channel) ?? []) listener(payload);
  }

  /** Lets the agent of a conversation speak. */
  says(conversationId: string, runId: string, content: string, more?: Partial<AgentMessageEvent>) {
    // `more` is spread last, so it can replace the fields before it: `{ type: 'result' }` turns
    // the progress message into an ending one.
    this.emit('agent:message', {
      type: 'progress',
      content,
      runId,
      sessionKey: conversationId,
      ...more,
    });
  }

  /** Names every conversation that has a run. */
  runs(...runningTaskIds: string[]) {
    // The list is the whole state and not an addition: a conversation left out of it has no run,
    // and calling this without arguments says that none has.
    this.emit('task:running-state', { runningTaskIds });
  }

  /**
   * Each reading makes a new object, but all of them share the records, the listeners and
   * `answers`. Members look up their answer when they are called, so one that a test replaces
   * later still takes effect, even for a chat that already holds the object.
   */
  get api(): BridgeApi {
    const { answers } = this;
    const on = (channel: keyof BridgeEvents) => (listener: (payload: never) => void) => {
      const heard = listener as (payload: unknown) => void;
      const all = this.listeners.get(channel) ?? new Set();
      // The set is stored again each time, which matters only for the first listener of a channel.
      // A listener added twice is held once.
      this.listeners.set(channel, all.add(heard));
      return () => all.delete(heard);
    };
    // The three project calls differ only in the wish they note, and share one answer. The request
    // is recorded but not passed on to that answer.
    const project = (wish: string) => (id: string, conversationId: string, request?: string) => {
      this.projects.push([wish, conversationId, request]);
      return answers.project(id, conversationId);
    };
    const members = {
      connect: () => answers.connect(),
      checkHealth: () => answers.checkHealth(),
      getRunningTasks: () => answers.getRunningTasks(),
      summarizeTask: (text: string) => answers.summarizeTask(text),
      sendMessage: (...args: Parameters<BridgeApi['sendMessage']>) => {
        this.sent.push(args);
        return answers.sendMessage(...args);
      },
      sendMessageWithAttachments: (
        ...args: Parameters<BridgeApi['sendMessageWithAttachments']>
      ) => {
        this.sentFiles.push(args);
        // There is no answer of its own for attachments: replacing `sendMessage` plays a fault for
        // both ways of sending. `sentFiles` tells which way was taken.
        return answers.sendMessage(args[0], args[2]);
      },
      mediaSave: (...args: Parameters<BridgeApi['mediaSave']>) => answers.mediaSave(...args),
      abortAgent: (conversationId?: string) => {
        this.aborted.push(conversationId);
        return answers.abortAgent(conversationId);
      },
      disconnect: async () => {},
      pauseProject: project('pause'),
      resumeProject: project('resume'),
      cancelProject: project('cancel'),
      auth: { logout: async () => ({ success: true }) },
      byok: { getConfig: async () => ({ enabled: false }) },
      user: {
        getProfile: () => answers.getProfile(),
        saveOnboardingData: (data: OnboardingPayload) => answers.saveOnboardingData(data),
      },
      cron: {
        onConversation: on('cron:conversation'),
        onMissedRoutines: on('cron:missed-routines'),
        onRoutineStart: on('cron:routine-start'),
        start: async () => ({ success: true }),
        runNow: (id: string) => answers.runNow(id),
      },
      onMessage: on('agent:message'),
      onToolCall: on('agent:tool-call'),
      onStatusChange: on('agent:status'),
      onTaskRunningState: on('task:running-state'),
      onLeadProgress: on('lead-progress'),
      onEnrichProgress: on('enrich-progress'),
      onLinkedInProgress: on('linkedin-progress'),
      onCampaignsProgress: on('campaigns-progress'),
    };
    // Only a part of the bridge is played, so the compiler has to be talked round. A member that
    // is not listed above is undefined at run time, and calling it throws.
    return members as unknown as BridgeApi;
  }
}

/** One window with a signed-in user: the core as the page starts it, everything else played. */
export class TestWindow {
  readonly main = new FakeMain();
  readonly clock = new FakeClock();
  /** What can be run with "/", and how often that was. */
  readonly skills = {
    runs: [] as string[],
    known: {} as Record<string, KnownSkill>,
    // The whole text is the key, so a test has to register a skill under exactly what it will
    // send.
    called: async (text: string) => this.skills.known[text],
    user: '',
    openFor: (userId: string) => {
      this.skills.user = userId;
    },
    countRun: (id: string) => void this.skills.runs.push(id),
  };
  /**
   * A copy, so that changing a setting in one window leaves others as they are. The chat is given
   * this same object at each reading and sees the change the next time it asks.
   */
  readonly settings = { ...readAppSettings('nobody') };
  readonly sounds: string[] = [];
  readonly chat: Chat;
  readonly close: () => void;
  private readonly pageListeners = new Map<PageEvent, Set<() => void>>();

  constructor(
    readonly storage = new FakeStorage(),
    userId = 'ada',
    answers: Partial<FakeMain['answers']> = {},
    readonly archive = new FakeArchive(),
  ) {
    // Has to come before the chat starts, so that whatever the start asks already gets these
    // answers.
    Object.assign(this.main.answers, answers);
    const page: Page = {
      // Stays true even after a test plays `hidden`: `page` only calls the listeners and changes
      // no state.
      isVisible: () => true,
      on: (event, listener) => {
        const all = this.pageListeners.get(event) ?? new Set();
        this.pageListeners.set(event, all.add(listener));
        return () => all.delete(listener);
      },
    };
    this.chat = new Chat(userId, {
      api: this.main.api,
      storage,
      archive: this.archive,
      clock: this.clock,
      page,
      files: {
        // Plain base64 without a data URL's head, the same form that the browser's reading gives.
        read: async (file) => Buffer.from(await file.arrayBuffer()).toString('base64'),
        // The same size that `mediaSave` answers with, so both accounts of an image agree.
        measure: async () => ({ width: 40, height: 30 }),
        preview: ({ name }) => `blob:${name}`,
        forget: () => {},
      },
      settings: () => this.settings,
      playSound: (kind) => void this.sounds.push(kind),
      skills: this.skills,
    });
    // Starting is the last step, once every fake is in place. What it returns is kept, for a test
    // to end the window with.
    this.close = this.chat.start();
  }

  /** A window whose agent can be reached. */
  static async connected(storage?: FakeStorage, userId?: string): Promise<TestWindow> {
    // Arguments left out arrive as undefined, which makes the constructor take its own defaults:
    // an empty storage and the user "ada".
    const window = new TestWindow(storage, userId);
    // A constructor cannot wait, so the answers to what the start asked are let through here.
    await settled();
    return window;
  }

  page(event: PageEvent): void {
    // Plays the event by calling its listeners in the order in which they were added.
    for (const listener of this.pageListeners.get(event) ?? []) listener();
  }

  get open(): string {
    return this.chat.conversations.activeConversationId.value ?? '';
  }

  /**
   * The default is worked out at each call, so it follows whichever conversation is open at that
   * moment.
   */
  isWorking(conversationId = this.open): boolean {
    return this.chat.activity.working.value.has(conversationId);
  }

  /** What a transcript says, one line a message: who, what, and how it stands. */
  lines(conversationId = this.open): string[] {
    // Asking for a transcript that is not loaded loads it, and may set off a fetch from the
    // archive. The lines show what is there now, so a test has to let the fetch settle and ask
    // again.
    return this.chat.transcripts.of(conversationId).value.map((message) => {
      if (message.type !== 'agent') return `${message.type}: ${message.content}`;
      // An interruption hides the status: a message that is both `result` and interrupted reads
      // "interrupted: …".
      return `${message.interrupted ? 'interrupted' : message.status}: ${message.content}`;
    });
  }
}
