import { createContext, useContext } from 'react';
import type { NewMeeting } from '../../../bridge/meetings';
import { Observable } from '../../app/observable';
import { useValue } from '../../app/use-value';

/** How far the notes of a finished recording are. */
export type ProcessingStage = 'transcribing' | 'structuring' | 'done';

export interface StoppedRecording {
  /** The files it has left, in the order of their making. */
  chunkPaths: string[];
  /** Without the pauses. */
  durationSeconds: number;
  /** Whether anything could be heard. */
  hasAudio: boolean;
}

export interface RecordingContextValue {
  /** Records a meeting at once. What goes wrong is told in `error`, never thrown. */
  startRecording: (meeting: NewMeeting, captureSystemAudio?: boolean) => Promise<void>;
  stopRecording: () => Promise<StoppedRecording>;
  /** Stops, then has the transcript and the notes made. */
  stopAndTranscribe: () => Promise<void>;
  /** Gives up on the notes that are being made. */
  cancelProcessing: () => void;
  /** Makes the notes that were given up. */
  makeNotes: (recordingId: string) => Promise<void>;
  pauseRecording: () => void;
  resumeRecording: () => void;
  /** The user has read the error. */
  dismissError: () => void;
  /** One is being prepared. */
  isStarting: boolean;
  /** Stays true during a pause. */
  isRecording: boolean;
  isPaused: boolean;
  /** Recorded seconds, without the pauses. */
  elapsed: number;
  /** From 0 to 1. */
  audioLevel: number;
  /** What went wrong last, to be shown while nothing records. */
  error: string | null;
  /** What is amiss with the sound of this recording, to be shown while it runs. */
  audioWarning: string | null;
  recordingMode: 'meeting';
  processingStage: ProcessingStage | null;
  /** The meeting that got its notes last. */
  notedMeetingId?: string | undefined;
}

const nothing = () => {};

/** What screens get where nothing can record. */
export const NOOP_RECORDING: RecordingContextValue = {
  startRecording: async () => {},
  stopRecording: async () => ({ chunkPaths: [], durationSeconds: 0, hasAudio: false }),
  stopAndTranscribe: async () => {},
  cancelProcessing: nothing,
  makeNotes: async () => {},
  pauseRecording: nothing,
  resumeRecording: nothing,
  dismissError: nothing,
  isStarting: false,
  isRecording: false,
  isPaused: false,
  elapsed: 0,
  audioLevel: 0,
  error: null,
  audioWarning: null,
  recordingMode: 'meeting',
  processingStage: null,
};

export type RecordingSource = Observable<RecordingContextValue>;

const NO_SOURCE: RecordingSource = new Observable(NOOP_RECORDING);

export const RecordingCtx = createContext<RecordingSource | null>(null);

/**
 * The application's one recording. Its level changes ten times a second: a screen that doesn't show it
 * picks what it needs, `useRecording((now) => now.isRecording)`, and is redrawn only when that changes.
 */
export function useRecording(): RecordingContextValue;
export function useRecording<Picked>(pick: (now: RecordingContextValue) => Picked): Picked;
export function useRecording(pick: (now: RecordingContextValue) => unknown = (now) => now) {
  return useValue(useRecorder(), pick);
}

/** Where to look the recording up later; it never causes a redraw. */
export function useRecorder(): RecordingSource {
  const source = useContext(RecordingCtx);
  if (!source) {
    console.warn('useRecording called outside <RecordingProvider> — returning no-op fallback');
  }
  return source ?? NO_SOURCE;
}
