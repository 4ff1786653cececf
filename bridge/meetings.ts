import { listener, request, send, sig, signal } from './define';
import type { Outcome } from './results';

/** What the microphone hears, and what the computer plays. */
export type RecordingTrack = 'mic' | 'sys';

/** One piece of what was said in a meeting. */
export interface TranscriptSegment {
  /** "You", "Speaker" or a name that the backend gives. */
  speaker: string;
  /** Minutes and seconds since the recording began, such as "04:07" or "102:30". */
  timestamp: string;
  text: string;
}

export interface TranscriptionResult {
  success: boolean;
  segments?: TranscriptSegment[];
  /** When there are no segments. */
  transcript?: string;
  error?: string;
}

/** What the backend is told of a meeting that is recorded. */
export interface NewMeeting {
  title: string;
  date?: string;
  calendar_event_id?: string;
  attendees?: { email: string; name?: string | null }[];
}

/** A recording that is not written down yet. */
export interface UnfinishedRecording {
  recordingId: string;
  /** Nothing until the backend knows the meeting. */
  meetingId: string | null;
  isRecording: boolean;
  /** No notes are made of it unless the user asks for them. */
  isGivenUp: boolean;
}

export interface RecordingState {
  isRecording: boolean;
  /** The recording's id. */
  meetingId: string | null;
  /** How many files the recording has written. */
  chunkCount: number;
}

/** A calendar event as far as a detection tells of it. */
export interface DetectedEvent {
  id: string;
  title: string;
  /** Times in ISO 8601. */
  start: string;
  end: string;
  attendees: { name: string; email: string }[];
  meetLink?: string;
}

/** A meeting that seems to go on, or that the calendar says is about to begin. */
export interface MeetingDetection {
  app: { id: string; label: string };
  calendarEvent: DetectedEvent | null;
  /** When it was noticed, in milliseconds. */
  timestamp: number;
  /** Only for what the calendar tells. */
  source?: 'calendar';
  /** With `source`: such as "9:05 AM – 9:30 AM". */
  timeRange?: string;
}

export interface MeetingDetectionConfig {
  enabled: boolean;
  /** Do not disturb. */
  dnd: boolean;
  micDetectionEnabled: boolean;
  browserTabDetectionEnabled: boolean;
  calendarPromptsEnabled: boolean;
}

interface Done {
  success: true;
}

export const meetings = {
  recording: {
    checkPermissions: request(
      'meetings:recording:checkPermissions',
      sig<() => { screen: boolean; mic: boolean }>(),
    ),
    start: request(
      'meetings:recording:start',
      sig<
        /** `warning`: why this recording can't be transcribed. */
        (
          recordingId: string,
          meeting: NewMeeting,
        ) => { success: boolean; recordingsDir: string; warning?: string }
      >(),
    ),
    /** Writes a piece of the mixed recording, or with a track all of that track. */
    writeChunk: request(
      'meetings:recording:chunk',
      sig<(data: Uint8Array, track?: RecordingTrack) => { path: string; index: number } | null>(),
    ),
    /** Writes the next piece of a track, to be transcribed at once. */
    writeTrackChunk: request(
      'meetings:recording:transcribe-track-chunk',
      sig<(data: Uint8Array, track: RecordingTrack) => { success: boolean; path: string | null }>(),
    ),
    stop: request('meetings:recording:stop', sig<() => { chunkPaths: string[] }>()),
    state: request('meetings:recording:state', sig<() => RecordingState>()),
    listChunks: request('meetings:recording:listChunks', sig<(recordingId: string) => string[]>()),
    /** The backend's id of the meeting; asks the backend to create it if that hasn't happened. */
    ensureMeeting: request(
      'meetings:recording:ensureMeeting',
      sig<(recordingId: string) => Outcome<{ meetingId: string }>>(),
    ),
    /** The user's recordings of which notes are to be made. */
    listUnfinished: request(
      'meetings:recording:listUnfinished',
      sig<() => UnfinishedRecording[]>(),
    ),
    /** No notes are to be made of this one any more. */
    giveUp: request('meetings:recording:giveUp', sig<(recordingId: string) => void>()),
    takeUp: request('meetings:recording:takeUp', sig<(recordingId: string) => void>()),
    showWidget: request('meetings:recording:showWidget', sig<() => void>()),
    hideWidget: request('meetings:recording:hideWidget', sig<() => void>()),
    /** From 0 to 1. */
    sendAudioLevel: send('meetings:widget:audioLevel', sig<(level: number) => void>()),
    sendElapsed: send('meetings:widget:elapsed', sig<(seconds: number) => void>()),
    sendPausedState: send('meetings:widget:paused', sig<(paused: boolean) => void>()),
    onPauseFromWidget: signal('recording:pause-from-widget'),
    onResumeFromWidget: signal('recording:resume-from-widget'),
    onStopFromWidget: signal('recording:stop-from-widget'),
    /** Deletes the folders that hold these files. */
    cleanup: request(
      'meetings:recording:cleanup',
      sig<(chunkPaths: string[]) => { success: boolean }>(),
    ),
  },
  transcribe: request('meetings:transcribe', sig<(chunkPaths: string[]) => TranscriptionResult>()),
  detection: {
    dismiss: request(
      'meetings:detection:dismiss',
      sig<(appId: string, eventId?: string) => Done>(),
    ),
    getPending: request('meetings:detection:get-pending', sig<() => MeetingDetection | null>()),
    clearPending: request('meetings:detection:clear-pending', sig<() => Done>()),
    retryPermission: request('meetings:detection:permission-retry', sig<() => Done>()),
    activateSession: request(
      'meetings:detection:activate-session',
      sig<(appId: string, meetingKey: string) => Done>(),
    ),
    getConfig: request('meetings:detection:config:get', sig<() => MeetingDetectionConfig>()),
    setConfig: request(
      'meetings:detection:config:set',
      sig<(patch: Partial<MeetingDetectionConfig>) => MeetingDetectionConfig>(),
    ),
    onDetected: listener(
      'meetings:detection:detected',
      sig<(detection: MeetingDetection) => void>(),
    ),
    onPermissionNeeded: listener(
      'meetings:detection:permission-needed',
      sig<(need: { browser: string }) => void>(),
    ),
    onRecordingAutoStop: signal('recording:stop-from-widget'),
    onOverlayRecord: listener(
      'meetings:detection:overlay-record',
      sig<(meeting: { appId: string; title: string; eventId?: string }) => void>(),
    ),
    onOverlayDismissed: listener(
      'meetings:detection:overlay-dismissed',
      sig<(appId: string) => void>(),
    ),
  },
};
