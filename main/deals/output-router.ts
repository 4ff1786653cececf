/*
 * Chooses a channel and destinations for each event by its urgency and the user's preferences,
 * then calls listeners or queues the output for a digest. route picks a rule, softens it in quiet
 * hours, delivers the output and adds it to the history. Queue, history and caller share the same
 * output object, so marking it delivered in composeDigest shows everywhere.
 */
import type { AliveDigest, GtmEvent, RoutedOutput, Urgency } from '../../bridge/deals';
import { newId } from './values';

/** Nobody composes digests yet: what waits for one must not pile up for ever. */
const MAX_DIGEST_ITEMS = 1000;
const MAX_HISTORY = 1000;
/**
 * Cutting to half spares a cut on every output: at 1001 the list drops to 500, and the next cut is
 * 501 outputs away.
 */
const KEPT_HISTORY = 500;

type Channel = RoutedOutput['channel'];
type Destination = RoutedOutput['destinations'][number];

interface RoutingRule {
  urgency: Urgency;
  channel: Channel;
  destinations: Destination[];
  /** Comes through at night. */
  quietHoursOverride: boolean;
}

/** The last one also serves urgencies that none names. */
const DEFAULT_ROUTING_RULES: RoutingRule[] = [
  {
    urgency: 'critical',
    channel: 'immediate_push',
    destinations: ['push_notification', 'ui_toast', 'slack'],
    quietHoursOverride: true,
  },
  {
    urgency: 'high',
    channel: 'immediate_ui',
    destinations: ['ui_toast', 'activity_feed'],
    quietHoursOverride: false,
  },
  {
    urgency: 'medium',
    channel: 'digest',
    destinations: ['email_digest', 'activity_feed'],
    quietHoursOverride: false,
  },
  {
    urgency: 'low',
    channel: 'silent_log',
    destinations: ['crm_log', 'activity_feed'],
    quietHoursOverride: false,
  },
];

export interface OutputPreferences {
  quietHoursEnabled: boolean;
  /** Whole hours of the user's own time. */
  quietHoursStart: number;
  quietHoursEnd: number;
  digestTime: number;
  digestEnabled: boolean;
  slackEnabled: boolean;
  pushEnabled: boolean;
  emailDigestEnabled: boolean;
  /** By event type. */
  urgencyOverrides: Record<string, Urgency>;
  /**
   * Looked up after urgencyOverrides has been applied, so the key is the changed urgency, not the
   * event's own.
   */
  channelOverrides: Partial<Record<Urgency, Channel>>;
}

const DEFAULT_PREFERENCES: OutputPreferences = {
  quietHoursEnabled: true,
  quietHoursStart: 22,
  quietHoursEnd: 7,
  digestTime: 8,
  digestEnabled: true,
  slackEnabled: false,
  pushEnabled: true,
  emailDigestEnabled: true,
  urgencyOverrides: {},
  channelOverrides: {},
};

/**
 * Called synchronously, so a listener that throws breaks off route or composeDigest.
 */
interface Listeners {
  onToast(output: RoutedOutput): void;
  onActivity(output: RoutedOutput): void;
  onDigest(digest: AliveDigest): void;
}

/** Decides how loudly the user hears of an event, and hands it on. */
export class OutputRouter {
  private preferences = DEFAULT_PREFERENCES;
  private digestQueue: RoutedOutput[] = [];
  private outputHistory: RoutedOutput[] = [];

  /**
   * The clock can be passed in, which lets quiet hours be tried at a fixed time.
   */
  constructor(
    private readonly listeners: Listeners,
    private readonly now: () => Date = () => new Date(),
  ) {}

  route(event: GtmEvent, headline: string, detail: string, actionUrl?: string): RoutedOutput {
    const rule = this.getRoutingRule(event);
    const timestamp = this.now();
    const output: RoutedOutput = {
      id: newId('out'),
      event,
      headline,
      detail,
      ...(actionUrl && { actionUrl }),
      channel: this.applyQuietHours(rule, timestamp.getHours()),
      destinations: rule.destinations.filter((destination) => this.isWanted(destination)),
      timestamp,
      delivered: false,
    };
    // Comes before the history, so the entry there already carries its delivery state.
    this.deliver(output);
    this.outputHistory.push(output);
    if (this.outputHistory.length > MAX_HISTORY) {
      this.outputHistory = this.outputHistory.slice(-KEPT_HISTORY);
    }
    console.log(
      `[OutputRouter] Routed ${event.type} to ${output.channel}: ${output.destinations.join(', ')}`,
    );
    return output;
  }

  getDigestQueue = () => [...this.digestQueue];
  getPreferences = () => ({ ...this.preferences });
  /**
   * The guard is needed because slice(-0) would return the whole history.
   */
  getHistory = (limit = 100) => (limit > 0 ? this.outputHistory.slice(-limit) : []);

  /**
   * Outputs dropped here stay undelivered in the history.
   */
  clearDigestQueue(): void {
    this.digestQueue = [];
  }

  updatePreferences(updates: Partial<OutputPreferences>): void {
    // Merged at the top level only: new urgencyOverrides replace the old record as a whole. A new
    // object is made, so the shared defaults stay untouched.
    this.preferences = { ...this.preferences, ...updates };
  }

  composeDigest(): AliveDigest {
    const composedAt = this.now();
    const items = this.digestQueue;
    for (const item of items) Object.assign(item, { delivered: true, deliveredAt: composedAt });
    // Emptied before the listener is called, so an event routed from within it waits for the next
    // digest instead of being lost.
    this.digestQueue = [];
    const digest = { items, composedAt };
    this.listeners.onDigest(digest);
    return digest;
  }

  private getRoutingRule({ type, urgency }: GtmEvent): RoutingRule {
    const { urgencyOverrides, channelOverrides } = this.preferences;
    // hasOwn keeps an event type such as 'constructor' from finding an inherited property.
    const effective = (Object.hasOwn(urgencyOverrides, type) && urgencyOverrides[type]) || urgency;
    const rules = DEFAULT_ROUTING_RULES;
    // A channel override picks the whole rule of that channel. With medium set to 'immediate_push'
    // the event gets the critical rule, its destinations and its passage through quiet hours
    // included. Without an override the lookup is undefined, which no rule's channel equals.
    return (
      rules.find(({ channel }) => channel === channelOverrides[effective]) ??
      rules.find((rule) => rule.urgency === effective) ??
      rules.at(-1)!
    );
  }

  private applyQuietHours({ channel, quietHoursOverride }: RoutingRule, hour: number): Channel {
    const { quietHoursEnabled, quietHoursStart: start, quietHoursEnd: end } = this.preferences;
    // The start is included and the end is not. From 22 to 7 the span crosses midnight, so either
    // half is enough: 23 and 6 are quiet, 7 is not. Equal hours take the second branch and are
    // never quiet.
    const isQuiet = start > end ? hour >= start || hour < end : hour >= start && hour < end;
    const isLoud = channel === 'immediate_push' || channel === 'immediate_ui';
    // Digest and silent log make no noise, so only the immediate channels are softened. At 23 with
    // the defaults, a high event becomes a digest item while a critical one stays a push.
    if (!quietHoursEnabled || quietHoursOverride || !isQuiet || !isLoud) return channel;
    console.log('[OutputRouter] Downgrading to digest due to quiet hours');
    return 'digest';
  }

  private isWanted(destination: Destination): boolean {
    const { slackEnabled, pushEnabled, emailDigestEnabled } = this.preferences;
    if (destination === 'slack') return slackEnabled;
    if (destination === 'push_notification') return pushEnabled;
    // Destinations without a switch of their own are always wanted.
    return destination !== 'email_digest' || emailDigestEnabled;
  }

  private deliver(output: RoutedOutput): void {
    const { channel, destinations } = output;
    if (channel === 'digest') {
      // slice(-999) makes room for the new item, so the queue holds at most 1000 and loses its
      // oldest first.
      this.digestQueue = [...this.digestQueue.slice(1 - MAX_DIGEST_ITEMS), output];
    } else {
      // Every channel but the digest counts as delivered at once, the silent log included; digest
      // items wait for composeDigest.
      Object.assign(output, { delivered: true, deliveredAt: output.timestamp });
    }
    const isLoud = channel === 'immediate_push' || channel === 'immediate_ui';
    // Goes by the channel after quiet hours: a high event softened to a digest still lists
    // 'ui_toast' but shows none.
    if (isLoud && destinations.includes('ui_toast')) this.listeners.onToast(output);
    // Digest items appear in the activity feed right away, without waiting for the digest.
    if (channel !== 'immediate_push' && destinations.includes('activity_feed')) {
      this.listeners.onActivity(output);
    }
  }
}
