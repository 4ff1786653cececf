import type { DetectedEvent } from '../../../bridge/meetings';
import type { Clock } from '../../../bridge/shared/clock';
import type { SafeSend } from '../../shell/channels';
import { type CalendarSource, timeRangeOf } from './calendar-source';
import type { OverlayRequest } from './overlay';
import { repeat } from './repeat';
import type { DetectionSettings } from './settings';

const POLL = { first: 30_000, every: 120_000 };
const PROMPT_WINDOW_MS = 120_000;
const NOTIFIED_TTL_MS = 24 * 3_600_000;

interface Deps {
  clock: Clock;
  settings: Pick<DetectionSettings, 'loadConfig'>;
  calendar: Pick<CalendarSource, 'fetchCalendarEvents'>;
  send: SafeSend;
  showOverlay: (request: OverlayRequest) => void;
}

/** Offers to record the meetings of the user's calendar, each once, shortly before it begins. */
export class CalendarDetector {
  /** When the user was told of an event or dismissed it, by its id. */
  private readonly notifiedEvents = new Map<string, number>();
  private cancel = () => {};

  constructor(private readonly deps: Deps) {}

  /** Begins to look, or begins anew: a computer that wakes may have a meeting within a minute. */
  start(): void {
    this.cancel();
    this.cancel = repeat(this.deps.clock, POLL, () => this.pollCalendar());
  }

  stop(): void {
    this.cancel();
  }

  dismissEvent(eventId: string): void {
    this.notifiedEvents.set(eventId, this.deps.clock.now());
  }

  private async pollCalendar(): Promise<void> {
    const { enabled, dnd, calendarPromptsEnabled } = this.deps.settings.loadConfig();
    if (!enabled || dnd || !calendarPromptsEnabled) return;
    // From before a slow answer, so that no moment lies between two polls.
    const now = this.deps.clock.now();
    const events = await this.deps.calendar.fetchCalendarEvents();
    for (const [id, at] of this.notifiedEvents) {
      if (now - at > NOTIFIED_TTL_MS) this.notifiedEvents.delete(id);
    }
    for (const event of events) {
      const untilStart = Date.parse(event.start) - now;
      const isNext = untilStart > 0 && untilStart <= PROMPT_WINDOW_MS;
      const isMeeting = event.meetLink || event.attendees.length >= 2;
      if (isNext && isMeeting && !this.notifiedEvents.has(event.id)) this.tell(event);
    }
  }

  private tell(event: DetectedEvent): void {
    const { clock, send, showOverlay } = this.deps;
    const timeRange = timeRangeOf(event);
    this.notifiedEvents.set(event.id, clock.now());
    send('meetings:detection:detected', {
      app: { id: 'calendar', label: 'Calendar' },
      calendarEvent: event,
      timestamp: clock.now(),
      source: 'calendar',
      timeRange,
    });
    showOverlay({
      title: event.title,
      subtitle: timeRange,
      appId: 'calendar',
      eventId: event.id,
      meetLink: event.meetLink,
    });
    console.log('[MeetingDetector] Told of a meeting that is about to begin');
  }
}
