/*
 * Runs one recording at a time, from the permission check to the last written piece, and publishes
 * its state through one observable. Starting ends a recording still under way, checks permissions,
 * prepares the main process and only then opens the sound, whose pieces go to the disk through one
 * sender per stream. A tick every 100 ms derives the level, the elapsed time and the warning of
 * silence from the session. Stopping drains the recorders and senders before the main process is
 * told to close, and a stopped recording goes on to its notes only if something was heard.
 */
import type { NewMeeting, RecordingTrack } from '../../../bridge/meetings';
import { isMac } from '../../app/keys';
import { Observable } from '../../app/observable';
import { finishCutOff } from './cut-off';
import { giveUp, NoteJobs } from './note-jobs';
import { PieceSender } from './piece-sender';
import { captureSound, type SoundCapture, type Stream } from './sound-capture';
import { NOOP_RECORDING, type RecordingContextValue, type StoppedRecording } from './use-recording';

const TICK_MS = 100;
/**
 * Ticks come every 100 ms, so the widget gets a level at about every third one: after 200 ms it is
 * still too early, after 300 ms it is due.
 */
const WIDGET_INTERVAL_MS = 250;
/** Anything louder counts as heard. */
const HEARD_LEVEL = 0.02;
const SILENCE_S = 10;
const WRITE_AGAIN_MS = 2_000;

const NO_MICROPHONE =
  'Microphone permission required. Grant it in System Settings → Privacy & Security → Microphone.';
const NO_SCREEN =
  'Screen & System Audio Recording permission is required. System Settings has been opened — enable this app under Screen Recording, then click Record again.';
const MAC_SETTINGS = 'System Settings → Privacy & Security → Screen & System Audio Recording.';
/** Said while a side of the call is not heard. */
const missing = (track: RecordingTrack) =>
  track === 'mic'
    ? 'No microphone is connected: what you say isn’t recorded.'
    : `System audio not captured — only microphone is recording.${isMac() ? ` Check ${MAC_SETTINGS}` : ''}`;
/**
 * The text is also the key under which the warning is kept, looked up and taken away, and it is
 * compared with the shown error, so each call must yield the same string.
 */
const silent = () =>
  `No audio detected. Check ${isMac() ? `that screen recording permission is granted in ${MAC_SETTINGS}` : 'this computer’s sound settings.'}`;
const UNHEARD = 'No sound was heard in this recording, so there are no notes of it.';
const NOT_WRITTEN =
  'The recording can’t be written to the disk. Free some space: until then, don’t quit Tindral.';
const CUT_OFF =
  'The recording was cut off. Notes are made of what was said until then; to go on, click Record.';

/** A recording under way. */
interface Session {
  recordingId: string;
  /** Its id in the calendar, if it stands there. */
  eventId: string | undefined;
  sound: SoundCapture;
  senders: Record<Stream, PieceSender>;
  /** Recorded before the last pause, in seconds. */
  before: number;
  /** When it began, or went on after that. */
  since: number;
  levelSentAt: number;
  hasAudio: boolean;
  ticking: ReturnType<typeof setInterval>;
}

/** The application's one recording, and the notes that are made of the last ones. */
export class MeetingRecorder {
  readonly now: Observable<RecordingContextValue>;
  private session: Session | undefined;
  /** Nobody is there any more to stop a recording. */
  private isClosed = false;
  /**
   * Set from the first request to stop until its end; while it is there, later requests share its
   * result, and pause and resume do nothing.
   */
  private stopping: Promise<StoppedRecording> | undefined;
  private readonly notes = new NoteJobs(
    (news) => this.set(news),
    () => this.isClosed,
  );

  constructor(private readonly capture = captureSound) {
    // Field initialisers have run before this body, so the arrow functions exist already; being
    // bound to this instance, they can be handed out singly.
    const { startRecording, stopRecording, stopAndTranscribe } = this;
    const { cancelProcessing, makeNotes, pauseRecording, resumeRecording } = this;
    this.now = new Observable({
      ...NOOP_RECORDING,
      ...{ startRecording, stopRecording, stopAndTranscribe },
      ...{ cancelProcessing, makeNotes, pauseRecording, resumeRecording },
      dismissError: () => this.set({ error: null }),
    });
  }

  private get value(): RecordingContextValue {
    return this.now.value;
  }

  /** Listens to the recording's small window until the returned function is called. */
  connect(): () => void {
    const { recording } = window.api.meetings;
    const unsubscribe = [
      recording.onPauseFromWidget(this.pauseRecording),
      recording.onResumeFromWidget(this.resumeRecording),
      recording.onStopFromWidget(() => void this.stopAndTranscribe()),
    ];
    // The owner can connect again after a cleanup, as React's strict mode does in development;
    // left true, this would make the next recording fail in begin.
    this.isClosed = false;
    this.closeForgotten()
      .catch(() => {})
      .then(() => {
        // The owner may have left during the wait; what is pushed after the cleanup has run would
        // never be unsubscribed.
        if (!this.isClosed) unsubscribe.push(finishCutOff((id) => this.notes.make(id, true)));
      });
    return () => {
      for (const stop of unsubscribe) stop();
      // With this set, handOver tries to write once more but doesn't wait for room, so the stop
      // below can end even on a full disk.
      this.isClosed = true;
      if (this.session) void this.stopRecording();
    };
  }

  /** A page that was loaded anew has lost its recording, and the main process doesn't know. */
  private async closeForgotten(): Promise<void> {
    const { isRecording } = await window.api.meetings.recording.state();
    // During the await this page may itself have begun to record; that recording must not be
    // closed as a forgotten one.
    if (!isRecording || this.session || this.value.isStarting) return;
    this.set({ error: CUT_OFF });
    await closeCapture();
  }

  private readonly startRecording = async (meeting: NewMeeting, captureSystemAudio = true) => {
    this.set({ error: null });
    // Whoever joins a call again, or says twice that it is to be recorded, gets one recording.
    if (this.value.isStarting || this.isRecorded(meeting)) return;
    // Set before the first await, so a second call made meanwhile returns at the check above.
    this.set({ isStarting: true });
    try {
      await this.endPrevious();
      await this.begin(meeting, captureSystemAudio);
    } catch (error) {
      console.error('Failed to start recording:', error);
      this.set({ error: (error instanceof Error && error.message) || 'Unknown recording error' });
      // A refusal comes before recording.start, so there is nothing to close; another failure may
      // leave the main process believing that it records.
      if (!(error instanceof Refusal)) await closeCapture();
    } finally {
      this.set({ isStarting: false });
    }
  };

  private isRecorded({ calendar_event_id: eventId }: NewMeeting): boolean {
    // Meetings without a calendar id never match, so starting one replaces the recording under
    // way. One that is being stopped doesn't count either: the call can be recorded anew once that
    // has ended.
    return eventId !== undefined && eventId === this.session?.eventId && !this.stopping;
  }

  private async endPrevious(): Promise<void> {
    // One that is being stopped already has its notes made by whoever stops it.
    if (this.stopping) await this.stopping;
    const { session } = this;
    if (!session) return;
    console.log(`[RecordingContext] Another recording begins: stopping ${session.recordingId}`);
    const { hasAudio } = await this.stopRecording();
    // Not awaited, so that the new recording doesn't wait for the notes; as a background job it is
    // not given up when the user cancels what is shown.
    if (hasAudio) void this.notes.make(session.recordingId, true);
  }

  private async begin(meeting: NewMeeting, captureSystemAudio: boolean): Promise<void> {
    const { recording } = window.api.meetings;
    const allowed = await recording.checkPermissions();
    if (!allowed.mic) throw new Refusal(NO_MICROPHONE);
    if (captureSystemAudio && !allowed.screen) throw new Refusal(NO_SCREEN);
    const recordingId = crypto.randomUUID();
    const started = await recording.start(recordingId, meeting);
    if (!started.success) throw new Error('Failed to prepare recording directory');

    const track = (name: 'mic' | 'sys') =>
      new PieceSender(async (bytes) => (await recording.writeTrackChunk(bytes, name)).success);
    const senders = {
      merged: new PieceSender(async (bytes) => (await recording.writeChunk(bytes)) !== null),
      mic: track('mic'),
      sys: track('sys'),
    };
    const sound = await this.capture({
      captureSystemAudio,
      onMissing: (track, isMissing) => this.warn(missing(track), isMissing),
      onPiece: async (stream, piece) => {
        await senders[stream].send(piece);
        // A piece may finish after stop has cleared the warnings, and must not put one back.
        if (!this.session) return;
        this.warn(
          NOT_WRITTEN,
          Object.values(senders).some(({ hasFailed }) => hasFailed),
        );
      },
      onError: () => this.set({ error: 'Recording error occurred' }),
    });
    // The cleanup in connect finds no session while the sound is still being opened, so this is
    // where the microphone is given back.
    if (this.isClosed) {
      sound.release();
      throw new Error('The recording has lost its owner');
    }
    this.session = {
      recordingId,
      eventId: meeting.calendar_event_id,
      sound,
      senders,
      before: 0,
      since: Date.now(),
      levelSentAt: 0,
      hasAudio: false,
      ticking: setInterval(() => this.tick(), TICK_MS),
    };
    this.set({ isRecording: true, isPaused: false, elapsed: 0, error: null });
    if (started.warning) this.warn(started.warning);
    recording.sendElapsed(0);
    recording.showWidget().catch(() => {});
  }

  private tellOfSilence(): void {
    console.warn('[Recording] No audio detected after 10 seconds');
    this.warn(silent());
    this.set({ error: silent() });
  }

  private tick(): void {
    const { session } = this;
    if (!session || this.value.isPaused) return;
    const level = session.sound.level();
    if (level > HEARD_LEVEL && !session.hasAudio) {
      session.hasAudio = true;
      this.warn(silent(), false);
      if (this.value.error === silent()) this.set({ error: null });
    }
    const elapsed = secondsOf(session);
    // The text stays in the set after the user dismisses the error; without that check the next
    // tick would bring it back.
    if (!session.hasAudio && elapsed >= SILENCE_S && !this.warnings.has(silent())) {
      this.tellOfSilence();
    }
    this.set({ audioLevel: level, elapsed });
    if (Date.now() - session.levelSentAt < WIDGET_INTERVAL_MS) return;
    session.levelSentAt = Date.now();
    window.api.meetings.recording.sendAudioLevel(level);
  }

  private readonly pauseRecording = () => {
    const { session } = this;
    if (!session || this.stopping || this.value.isPaused) return;
    session.sound.pause();
    // Whole seconds are carried over and the fraction is dropped: a pause after 12.7 s keeps 12.
    // This must be worked out before since is renewed.
    session.before = secondsOf(session);
    this.set({ isPaused: true, audioLevel: 0, elapsed: session.before });
    window.api.meetings.recording.sendPausedState(true);
  };

  private readonly resumeRecording = () => {
    const { session } = this;
    if (!session || this.stopping || !this.value.isPaused) return;
    session.sound.resume();
    session.since = Date.now();
    this.set({ isPaused: false });
    window.api.meetings.recording.sendElapsed(session.before);
    window.api.meetings.recording.sendPausedState(false);
  };

  private readonly stopRecording = () => {
    this.stopping ??= this.stop().finally(() => {
      this.stopping = undefined;
    });
    return this.stopping;
  };

  private async stop(): Promise<StoppedRecording> {
    const { session } = this;
    if (!session) return { chunkPaths: await closeCapture(), durationSeconds: 0, hasAudio: false };
    // During a pause since is stale: after 30 s recorded and 60 s paused, secondsOf would give 30
    // + 90 = 120 instead of 30.
    const durationSeconds = this.value.isPaused ? session.before : secondsOf(session);
    clearInterval(session.ticking);
    try {
      // Paused recorders would keep their last piece to themselves.
      if (this.value.isPaused) session.sound.resume();
      // Waits for the last pieces to reach the senders. A failure is only logged, because the
      // microphone has still to be released and the state reset.
      await session.sound.stop();
    } catch (error) {
      console.error('[RecordingContext] The end of the recording is missing:', error);
    }
    session.sound.release();
    // Comes before closeCapture, since the pieces still waiting are written through the recording
    // that it ends.
    await this.handOver(session);
    const chunkPaths = await closeCapture();
    this.session = undefined;
    this.warnings.clear();
    // The error is left alone, so a message about silence is still there when stopAndTranscribe
    // decides whether to say more.
    this.set({
      isRecording: false,
      isPaused: false,
      elapsed: 0,
      audioLevel: 0,
      audioWarning: null,
    });
    if (!session.hasAudio) await giveUp(session.recordingId);
    return { chunkPaths, durationSeconds, hasAudio: session.hasAudio };
  }

  /** Only this page has what the disk had no room for: it waits until there is some. */
  private async handOver({ senders }: Session): Promise<void> {
    const flush = () => Promise.all(Object.values(senders).map((sender) => sender.flush()));
    await flush();
    // A failure of the merged stream alone doesn't hold up the end. Meanwhile stopping stays set,
    // so a new recording waits as well.
    while ((senders.mic.hasFailed || senders.sys.hasFailed) && !this.isClosed) {
      this.warn(NOT_WRITTEN);
      this.set({ isPaused: true, audioLevel: 0 });
      await new Promise((resolve) => setTimeout(resolve, WRITE_AGAIN_MS));
      await flush();
    }
  }

  private readonly stopAndTranscribe = async () => {
    // The window, the widget and a detector may all ask for it.
    if (this.stopping || this.value.isStarting) return;
    const recordingId = this.session?.recordingId;
    const { hasAudio } = await this.stopRecording();
    if (!recordingId) return;
    if (hasAudio) await this.notes.make(recordingId, false);
    else if (!this.value.error) this.set({ error: UNHEARD });
  };

  private readonly cancelProcessing = () => this.notes.cancelShown();

  private readonly makeNotes = async (recordingId: string) => {
    this.set({ error: null });
    await window.api.meetings.recording.takeUp(recordingId);
    await this.notes.make(recordingId, false);
  };

  private readonly warnings = new Set<string>();

  /** Tells of trouble for as long as it lasts, at most until the recording ends. */
  private warn(text: string, isTrue = true): void {
    if (isTrue) this.warnings.add(text);
    else this.warnings.delete(text);
    this.set({ audioWarning: [...this.warnings].join(' ') || null });
  }

  private set(changes: Partial<RecordingContextValue>): void {
    // Observers are told only of a real difference: a tick with the same level and the same whole
    // second publishes nothing. Values are compared by identity, so a new object counts as a
    // change.
    const names = Object.keys(changes) as (keyof RecordingContextValue)[];
    if (names.every((name) => this.value[name] === changes[name])) return;
    this.now.set({ ...this.value, ...changes });
  }
}

/** Said before anything was begun. */
class Refusal extends Error {}

/**
 * With 12 s before the pause and 3.7 s since, it gives 12 + 3 = 15. Valid only while the recording
 * runs; during a pause, before alone is the answer.
 */
const secondsOf = ({ before, since }: Session) => before + Math.floor((Date.now() - since) / 1000);

/** Tells the main process that nothing records any more. */
async function closeCapture(): Promise<string[]> {
  const { recording } = window.api.meetings;
  recording.hideWidget().catch(() => {});
  const { chunkPaths } = await recording.stop().catch(() => ({ chunkPaths: [] }));
  return chunkPaths;
}
