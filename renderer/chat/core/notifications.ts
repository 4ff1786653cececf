/*
 * Keeps the list behind the bell: an item for each project that ended and for each routine that
 * was missed. The items themselves are not stored. After a restart they are made anew from the
 * projects, and the stored ids of read and dismissed items decide how, or whether, they appear.
 * Nothing happens until listen() is called; from then on changes of the projects, of the watched
 * conversation and events from the main process all end in a new value of `items`, until the
 * function it returned is called.
 */
import type { BridgeApi } from '../../../bridge';
import type { Routine } from '../../../bridge/routines';
import { parseJson } from '../../../bridge/shared/json';
import { Observable } from '../../app/observable';
import type { Clock, KeyValueStore, Surroundings } from './surroundings';
import type { Project } from './work/project';

export interface NotificationResponse {
  label: string;
  /** What it puts into the composer; nothing when it only leads somewhere, or puts the item aside. */
  prompt: string;
  /** The routine that it runs. */
  routine?: Routine;
  variant: 'primary' | 'secondary' | 'subtle';
}

export interface NotificationItem {
  /**
   * `task-<project id>` or `cron-missed-<routine id>-<day>`. These ids are what gets stored as
   * read or dismissed, so with another form the stored ones would match nothing.
   */
  id: string;
  type: 'success' | 'warning';
  title: string;
  message: string;
  timestamp: number;
  read: boolean;
  /** The conversation that it is about. */
  conversationId?: string;
  responses: readonly NotificationResponse[];
}

type Items = readonly NotificationItem[];

const DISMISSED = 'tindral_dismissed_notifications';
/**
 * Keeps the stored lists from growing without end; the ids added first are dropped.
 */
const MAX_STORED = 200;
const MAX_ITEMS = 50;

interface Deps extends Pick<Surroundings, 'settings'> {
  api: BridgeApi;
  storage: KeyValueStore;
  clock: Clock;
  userId: string;
  projects: Observable<readonly Project[]>;
  watched: Observable<string | undefined>;
  /** Whether the user sees what happens in a conversation. */
  isWatched(conversationId: string): boolean;
}

/** What the agent did while the user was elsewhere, newest first. */
export class Notifications {
  readonly items = new Observable<Items>([]);
  private readonly dismissed: Set<string>;
  private readonly seen: Set<string>;
  private readonly seenKey: string;
  /**
   * Holds bare project ids, without the `task-` that the other two sets use. It lives in memory
   * alone, so after a restart projects that ended are listed again, as read if `seen` has them.
   */
  private readonly notified = new Set<string>();

  constructor(private readonly deps: Deps) {
    this.seenKey = `tindral_notifications_seen_${deps.userId}`;
    this.dismissed = new Set(this.load(DISMISSED));
    this.seen = new Set(this.load(this.seenKey));
  }

  listen(): () => void {
    const { api, clock, projects, watched } = this.deps;
    // Lists what had ended before this call, without waiting for a change of the projects.
    this.tellOfProjects();
    const ends = [
      projects.subscribe(() => this.tellOfProjects()),
      watched.subscribe(() =>
        this.markRead(({ conversationId }) => conversationId === watched.value),
      ),
      api.cron.onMissedRoutines(({ routines }) => this.tellOfMissed(routines)),
      // Late, but not missed.
      api.cron.onRoutineStart(({ routine }) => this.remove(missedId(routine, clock.now()))),
    ];
    return () => {
      for (const end of ends) end();
    };
  }

  /**
   * An arrow function in a field, like dismiss, so it can be handed over as a callback without
   * losing `this`.
   */
  readonly markAllRead = (): void => this.markRead(() => true);

  private markRead(isSeen: (item: NotificationItem) => boolean): void {
    const { value } = this.items;
    const news = value.filter((item) => !item.read && isSeen(item));
    // Without news nothing is stored and `items` keeps its value, so its subscribers are not woken
    // for nothing.
    if (news.length === 0) return;
    for (const { id } of news) this.seen.add(id);
    this.store(this.seenKey, this.seen);
    this.items.set(value.map((item) => (news.includes(item) ? { ...item, read: true } : item)));
  }

  readonly dismiss = (id: string): void => {
    this.dismissed.add(id);
    this.store(DISMISSED, this.dismissed);
    this.remove(id);
  };

  /**
   * Leaves no trace in `dismissed`, so an item with the same id may be added again later.
   * Dismissing does both.
   */
  private remove(id: string): void {
    this.items.set(this.items.value.filter((item) => item.id !== id));
  }

  private tellOfProjects(): void {
    const { userId, settings, projects, isWatched } = this.deps;
    // Runs before the filter below, so that a project which was taken up again can count as news
    // at its next end.
    for (const { id, completedAt } of projects.value) if (!completedAt) this.forget(id);
    const news = projects.value.filter(({ id, completedAt, status }) => {
      const isTold = this.notified.has(id) || this.dismissed.has(`task-${id}`);
      return completedAt && !isTold && (status === 'completed' || status === 'needs_attention');
    });
    if (news.length === 0) return;
    // Noted before the settings are asked. An end that the user did not want to hear of is thereby
    // settled, and turning the setting on later does not bring it up at the next change.
    for (const { id } of news) this.notified.add(id);
    const { notifyOnComplete, notifyOnError } = settings(userId);
    this.add(
      news
        .filter(({ status }) => (status === 'completed' ? notifyOnComplete : notifyOnError))
        .map(itemOf)
        .map((item) => ({ ...item, read: this.seen.has(item.id) })),
    );
    // Has to follow add(), since markRead looks through the items in the list. It also stores the
    // ids, so work that was watched to its end stays read after a restart.
    this.markRead(
      ({ conversationId }) => conversationId !== undefined && isWatched(conversationId),
    );
  }

  /** Work that is gone on with, or was put aside, has not ended as was told; its next end is news. */
  private forget(projectId: string): void {
    // This runs for every unfinished project at each change. Set.delete answers true just when the
    // id was there, so storage is written and the list changed only if there was something to
    // forget.
    const id = `task-${projectId}`;
    if (this.seen.delete(id)) this.store(this.seenKey, this.seen);
    if (this.dismissed.delete(id)) this.store(DISMISSED, this.dismissed);
    if (this.notified.delete(projectId)) this.remove(id);
  }

  private tellOfMissed(routines: readonly Routine[]): void {
    const { userId, settings, clock } = this.deps;
    if (!settings(userId).notifyOnNeedsAttention) return;
    const now = clock.now();
    const items = routines.map((routine) => missedItem(routine, now));
    // They are told again with every connection.
    const isKnown = (id: string) => this.items.value.some((item) => item.id === id);
    // A known item must not go through add(): it would be replaced by a fresh one with `read:
    // false`, and what was read would be new again.
    this.add(items.filter(({ id }) => !this.dismissed.has(id) && !isKnown(id)));
  }

  private add(news: NotificationItem[]): void {
    // An item with the same id gives way to the new one, so no id of the news is in the list
    // twice.
    const others = this.items.value.filter((item) => !news.some(({ id }) => id === item.id));
    const all = [...news, ...others].sort((a, b) => b.timestamp - a.timestamp);
    // Cut after sorting, so beyond 50 it is the oldest that fall out.
    this.items.set(all.slice(0, MAX_ITEMS));
  }

  private load(key: string): string[] {
    // A missing key, or anything but an array, counts as an empty list, and entries that are no
    // strings are dropped.
    const stored = parseJson(this.deps.storage.getItem(key));
    return Array.isArray(stored) ? stored.filter((id) => typeof id === 'string') : [];
  }

  private store(key: string, ids: ReadonlySet<string>): void {
    try {
      // A set keeps the order in which ids were added, so the slice takes the 200 latest. The set
      // in memory is not cut. If writing fails, it goes on working for this session and just the
      // stored copy is behind.
      this.deps.storage.setItem(key, JSON.stringify([...ids].slice(-MAX_STORED)));
    } catch (error) {
      console.warn('[Persistence] Failed to save notifications:', error);
    }
  }
}

const SHOW_ME: NotificationResponse = { label: 'Show me', prompt: '', variant: 'primary' };

/**
 * Gives no `read`; tellOfProjects adds it from the stored ids. It is called for projects that have
 * a `completedAt`, so the 0 is there for the type.
 */
function itemOf({ id, name, status, completedAt, conversationId }: Project) {
  const about = {
    id: `task-${id}`,
    timestamp: completedAt?.getTime() ?? 0,
    conversationId,
  };
  if (status === 'needs_attention') {
    return {
      ...about,
      type: 'warning',
      title: `I couldn't finish: ${name}`,
      message: 'Something went wrong on the way. Have a look at how far I got.',
      responses: [
        SHOW_ME,
        { label: 'Try again', prompt: 'Please try again', variant: 'secondary' },
      ],
    } as const;
  }
  return {
    ...about,
    type: 'success',
    title: `I finished: ${name}`,
    message: 'Ready for your review. Want me to do something similar or move on to the next task?',
    responses: [
      SHOW_ME,
      {
        label: "What's next?",
        prompt: 'What else can you help me with?',
        variant: 'secondary',
      },
    ],
  } as const;
}

/** One a day: who skips a routine today wants to hear of it again tomorrow. */
const missedId = ({ id }: Routine, now: number) =>
  `cron-missed-${id}-${new Date(now).toDateString()}`;

function missedItem(routine: Routine, now: number): NotificationItem {
  const lowerName = routine.name.toLowerCase();
  return {
    id: missedId(routine, now),
    type: 'warning',
    title: `I had your ${lowerName} ready`,
    message: "You weren't here when I prepared it. Want me to run through it now?",
    timestamp: now,
    read: false,
    responses: [
      { label: 'Yes, catch me up', prompt: '', routine, variant: 'primary' },
      { label: 'Skip for today', prompt: '', variant: 'subtle' },
    ],
  };
}
