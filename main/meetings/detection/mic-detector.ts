/*
 * Turns microphone changes and timed looks at the running applications into offers and stop
 * messages. Once the delay after start is over, onMicActivated and pollMeetingApps both lead to
 * tell, which keeps the detection for the current user and shows a card. onMicDeactivated and
 * pollRecordingAutoStop work the other way and ask for the recording to stop. The polls share
 * activeSession: it keeps one meeting from being offered at every look, and without it no
 * recording is stopped for a vanished meeting.
 */
import type { MeetingDetection, RecordingState } from '../../../bridge/meetings';
import type { Clock } from '../../../bridge/shared/clock';
import type { SafeSend } from '../../shell/channels';
import type { FoundMeeting } from './browser-meetings';
import { type CalendarSource, timeRangeOf } from './calendar-source';
import type { MeetingFinder } from './meeting-finder';
import { Microphone } from './microphone';
import { OfUser } from './of-user';
import type { OverlayRequest } from './overlay';
import { repeat } from './repeat';
import type { DetectionSettings } from './settings';

const STARTUP_DELAY_MS = 10_000;
const APP_POLL = { first: 3_000, every: 20_000 };
/**
 * With two misses needed, a meeting's end is noticed some 5 to 10 seconds late: one that closes
 * just after a look is missed at 5 and again at 10 seconds.
 */
const RECORDING_POLL = { first: 5_000, every: 5_000 };
/** A meeting that can't be found this many times in a row has ended. */
const AUTO_STOP_MISS_THRESHOLD = 2;

/**
 * Offered when the microphone is in use but the finder names no meeting. All such meetings share
 * one key, so dismissing one dismisses the others too.
 */
const GENERIC_MIC_APP: FoundMeeting = {
  app: { id: 'generic', label: 'Microphone Active' },
  meetingKey: 'generic',
};

interface Deps {
  clock: Clock;
  userId: () => string | null;
  settings: Pick<DetectionSettings, 'loadConfig'>;
  finder: MeetingFinder;
  calendar: Pick<CalendarSource, 'findCurrentCalendarEvent'>;
  helper: () => string | undefined;
  recording: () => RecordingState;
  send: SafeSend;
  showOverlay: (request: OverlayRequest) => void;
}

/** What the user was last told of, or records. */
interface DetectionSession {
  appId: string;
  meetingKey: string;
}

/**
 * Notices on a Mac that the user is in a meeting, by the microphone and by the running applications,
 * offers to record it, and ends a recording whose meeting is over.
 */
export class MicDetector {
  private readonly microphone: Microphone;
  private readonly pending: OfUser<{ detection: MeetingDetection | null }>;
  private activeSession: DetectionSession | undefined;
  /** The recording that is watched for its meeting's end. */
  private watched: { meetingId: string | null; wasFound: boolean; misses: number } | undefined;
  private timers: (() => void)[] = [];

  constructor(private readonly deps: Deps) {
    this.pending = new OfUser(deps.userId, () => ({ detection: null }));
    this.microphone = new Microphone({
      clock: deps.clock,
      helper: deps.helper,
      onChange: (isActive) => {
        if (!isActive) return this.onMicDeactivated();
        // Microphone doesn't wait for the promise, so a failure has to be caught here or it would
        // go unhandled.
        this.onMicActivated().catch((error) =>
          console.error('[MicDetector] onMicActivated error:', error),
        );
      },
    });
  }

  start(): void {
    const { clock } = this.deps;
    this.timers = [
      clock.after(STARTUP_DELAY_MS, () => {
        this.microphone.start();
        // The startup timer has fired by now; the two loops take its place, so that stop cancels
        // whatever is pending.
        this.timers = [
          repeat(clock, APP_POLL, () => this.pollMeetingApps()),
          repeat(clock, RECORDING_POLL, () => this.pollRecordingAutoStop()),
        ];
      }),
    ];
  }

  stop(): void {
    for (const cancel of this.timers) cancel();
    this.microphone.stop();
  }

  getPendingDetection(): MeetingDetection | null {
    return this.pending.get().detection;
  }

  clearPendingDetection(): void {
    this.pending.get().detection = null;
  }

  /** Says no more of the meeting that was last told of, if it is this application's. */
  dismissMicSession(appId: string): void {
    // The finder is given a meeting key. If the current session belongs to another application, or
    // there is none, the application's id serves as the key.
    const { activeSession, deps } = this;
    deps.finder.rememberDismissed(
      activeSession?.appId === appId ? activeSession.meetingKey : appId,
    );
  }

  /** The user records this meeting: when it ends, so does the recording. */
  activateSessionForRecording(appId: string, meetingKey: string): void {
    // The key is not compared with what the finder sees: while the recording runs, any meeting it
    // identifies counts as this one still going on.
    this.activeSession = { appId, meetingKey };
  }

  retryAfterPermissionGrant(): void {
    this.deps.finder.retryAfterPermissionGrant();
    // Without a session, the next look offers even a meeting that was already told of.
    this.activeSession = undefined;
  }

  private async onMicActivated(): Promise<void> {
    const { finder, recording } = this.deps;
    if (!this.isWanted() || recording().isRecording) return;
    const found = await finder.identifyMeetingApp();
    if (found) await this.tell(found);
    else if (!finder.isDismissed(GENERIC_MIC_APP.meetingKey)) await this.tell(GENERIC_MIC_APP);
  }

  private onMicDeactivated(): void {
    const { recording, send } = this.deps;
    if (!recording().isRecording) return;
    console.log('[MicDetector] Mic deactivated — auto-stopping recording');
    send('recording:stop-from-widget');
  }

  private async pollMeetingApps(): Promise<void> {
    const { finder, recording } = this.deps;
    if (!this.isWanted() || recording().isRecording) return;
    const found = await finder.identifyMeetingApp();
    // Forgetting the session here lets the same meeting be offered again when it comes back.
    if (!found) this.activeSession = undefined;
    else if (found.meetingKey !== this.activeSession?.meetingKey) await this.tell(found);
  }

  private async pollRecordingAutoStop(): Promise<void> {
    const { finder, recording, send } = this.deps;
    const { isRecording, meetingId } = recording();
    if (!isRecording) this.watched = undefined;
    else if (meetingId !== this.watched?.meetingId) {
      // The settings count when a watch begins and don't end one that runs. If they forbid it, the
      // next look asks them again.
      this.watched = this.isWanted() ? { meetingId, wasFound: false, misses: 0 } : undefined;
    }
    const { watched, activeSession } = this;
    if (!watched || !activeSession || finder.isDismissed(activeSession.meetingKey)) return;
    if (await finder.identifyMeetingApp()) {
      watched.wasFound = true;
      watched.misses = 0;
      return;
    }
    // A recording may begin before its meeting, or be of one that no program shows.
    if (!watched.wasFound || ++watched.misses < AUTO_STOP_MISS_THRESHOLD) return;
    console.log('[MicDetector] Meeting app closed — auto-stopping recording');
    // A recording that is slow to stop gets a new watch with wasFound false, so the next miss
    // doesn't send a second stop.
    this.watched = undefined;
    // The look takes time: another recording may have begun meanwhile, and it must not be stopped
    // for the last one's meeting.
    if (recording().meetingId === meetingId) send('recording:stop-from-widget');
  }

  private isWanted(): boolean {
    const { enabled, dnd, micDetectionEnabled } = this.deps.settings.loadConfig();
    return enabled && !dnd && micDetectionEnabled;
  }

  private async tell({ app, meetingKey }: FoundMeeting): Promise<void> {
    const { calendar, clock, recording, send, showOverlay } = this.deps;
    const event = await calendar.findCurrentCalendarEvent();
    // Looking takes its time: the user may have pressed Record meanwhile.
    if (recording().isRecording) return;
    // Set only after the check above, or it would replace the session of a recording that has just
    // begun.
    this.activeSession = { appId: app.id, meetingKey };
    const detection = { app, calendarEvent: event, timestamp: clock.now() };
    this.pending.get().detection = detection;
    send('meetings:detection:detected', detection);
    showOverlay({
      title: event?.title ?? app.label,
      subtitle: event ? timeRangeOf(event) : `${app.label} detected — want to record?`,
      appId: app.id,
      ...(event && { eventId: event.id, meetLink: event.meetLink }),
    });
    console.log(`[MicDetector] Told of a meeting: ${app.label}`);
  }
}
