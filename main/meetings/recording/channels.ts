/*
 * Lets the app's pages record a meeting, have it transcribed and remove its files, by registering
 * a handler for each request. A recording's id leads to its folder, its LiveTranscript and its
 * running transcription. Start creates the LiveTranscript, track pieces make it grow, stop ends
 * it, and transcribe uses it up; without one the text comes from the files. Which recording is
 * current is read from the capture's state, so stop and addToTrack take the id from there and not
 * from the caller.
 */
import { rm } from 'node:fs/promises';
import { join, resolve, sep } from 'node:path';
import { shell, systemPreferences } from 'electron';
import type { BridgeRequests } from '../../../bridge';
import type { NewMeeting, RecordingTrack, TranscriptionResult } from '../../../bridge/meetings';
import { isUuid } from '../../../bridge/shared/uuid';
import { handle } from '../../shell/channels';
import { outcomeOf } from '../../shell/outcome';
import { getAuthService } from '../../sign-in/auth-service';
import { hideDetectionOverlay } from '../detection';
import {
  appendToTrack,
  getRecordingState,
  giveUp,
  listChunkPathsForMeeting,
  listGivenUp,
  listUnfinished,
  recordingsRoot,
  startCapture,
  stopCapture,
  takeUp,
  writeAudioChunk,
} from './audio-files';
import { transcribeRecording } from './final-transcript';
import { LiveTranscript } from './live-transcript';
import { ensureMeeting, keepMeeting, meetingIdOf } from './meeting-record';
import { isFfmpegAvailable, isWhisperAvailable } from './programs';
import { hideRecordingWidget, registerWidgetChannels, showRecordingWidget } from './widget';

/**
 * macOS opens its privacy settings at the screen recording page for this address.
 */
const SCREEN_SETTINGS =
  'x-apple.systempreferences:com.apple.preference.security?Privacy_ScreenCapture';

/** What has been written down of each recording so far, until its transcript is asked for. */
const live = new Map<string, LiveTranscript>();
/** The recordings that are being written down: who asks for one again gets the same transcript. */
const transcribing = new Map<string, Promise<TranscriptionResult>>();

export function registerRecordingChannels(): void {
  handle('meetings:recording:checkPermissions', checkPermissions);
  handle('meetings:recording:start', (recordingId, meeting) =>
    answering<Started>('start', { success: false, recordingsDir: '' }, () =>
      start(recordingId, meeting),
    ),
  );
  // A piece without a track belongs to the mixed recording, so a name is checked only if there is
  // one.
  handle('meetings:recording:chunk', (data, track) =>
    answering('chunk write', null, () => writeAudioChunk(data, track && trackNamed(track))),
  );
  handle('meetings:recording:transcribe-track-chunk', (data, track) =>
    answering('track chunk', { success: false, path: null }, () => addToTrack(data, track)),
  );
  handle('meetings:recording:stop', stop);
  handle('meetings:recording:state', getRecordingState);
  handle('meetings:recording:listChunks', (recordingId) =>
    answering('listChunks', [], () => listChunkPathsForMeeting(idOf(recordingId))),
  );
  handle('meetings:recording:ensureMeeting', (recordingId) =>
    outcomeOf(async () => ({ meetingId: await ensureMeeting(idOf(recordingId)) })),
  );
  handle('meetings:recording:listUnfinished', unfinished);
  handle('meetings:recording:giveUp', (recordingId) => giveUp(idOf(recordingId)));
  handle('meetings:recording:takeUp', (recordingId) => takeUp(idOf(recordingId)));
  handle('meetings:recording:showWidget', showRecordingWidget);
  handle('meetings:recording:hideWidget', hideRecordingWidget);
  registerWidgetChannels();
  // The page that records goes with its user. What it has recorded becomes notes when they are back.
  getAuthService()?.onEnded(() => {
    // The ended LiveTranscript stays in the map, so a later transcribe in the same run can still
    // use it.
    stop();
    hideRecordingWidget();
  });
  handle('meetings:transcribe', transcribe);
  handle('meetings:recording:cleanup', (paths) =>
    answering('cleanup', { success: false }, () => cleanUp(paths)),
  );
}

const userId = () => getAuthService()?.getUserId() ?? '';

async function answering<Answer>(
  what: string,
  otherwise: Answer,
  work: () => Answer | Promise<Answer>,
): Promise<Answer> {
  try {
    // Without await here a rejected promise would slip past the catch, and the caller would get
    // the error instead of the fallback.
    return await work();
  } catch (error) {
    console.error(`[Recording IPC] ${what} failed:`, error);
    return otherwise;
  }
}

/**
 * Platforms other than macOS count as permitted. The microphone can be asked for only while its
 * status is undetermined; for the screen there is no such question, so the settings are opened
 * instead.
 */
async function checkPermissions() {
  if (process.platform !== 'darwin') return { screen: true, mic: true };
  const screen = systemPreferences.getMediaAccessStatus('screen') === 'granted';
  const status = systemPreferences.getMediaAccessStatus('microphone');
  const mic =
    status === 'not-determined'
      ? await systemPreferences.askForMediaAccess('microphone')
      : status === 'granted';
  if (!screen) await shell.openExternal(SCREEN_SETTINGS);
  return { screen, mic };
}

type Started = Awaited<ReturnType<BridgeRequests['meetings:recording:start']>>;

async function start(recordingId: string, meeting: NewMeeting): Promise<Started> {
  hideDetectionOverlay();
  const recordingsDir = await startCapture(idOf(recordingId), userId());
  // This must come before ensureMeeting: without meeting.json, meetingIdOf takes the recording's
  // id for the meeting's, and the backend would not be told of it.
  keepMeeting(recordingId, meeting);
  // Not awaited, so recording doesn't wait for the backend. After a failure the next ensureMeeting
  // tries again.
  ensureMeeting(recordingId).catch((error) =>
    console.warn('[Recording IPC] The backend hears of this meeting at its end:', error),
  );
  live.set(recordingId, new LiveTranscript(recordingId));
  const missing = whatIsMissing();
  return {
    success: true,
    recordingsDir,
    ...(missing && { warning: `${missing} The sound is kept all the same.` }),
  };
}

async function unfinished() {
  // Read before the lists are awaited, so isRecording tells of the moment of asking.
  const { meetingId: current } = getRecordingState();
  const describe = (recordingId: string, isGivenUp: boolean) => ({
    recordingId,
    meetingId: meetingIdOf(recordingId),
    isRecording: recordingId === current,
    isGivenUp,
  });
  const user = userId();
  return [
    ...(await listUnfinished(user)).map((id) => describe(id, false)),
    ...(await listGivenUp(user)).map((id) => describe(id, true)),
  ];
}

/**
 * The live transcript is ended first, since its id comes from the capture's state. A second stop
 * does it no harm: each track ends once.
 */
function stop() {
  const { meetingId: recordingId } = getRecordingState();
  if (recordingId) live.get(recordingId)?.end();
  return stopCapture();
}

async function addToTrack(data: Uint8Array, name: RecordingTrack) {
  const track = trackNamed(name);
  // Taken before the await: while the piece is being written another recording may begin, and the
  // growth would be counted there.
  const { meetingId: recordingId } = getRecordingState();
  const written = await appendToTrack(data, track);
  // While a program is missing nothing is counted as grown. A track that never grew has no sound,
  // and if neither has any, texts() yields null and transcribeRecording turns to the files.
  if (written && recordingId && !whatIsMissing()) live.get(recordingId)?.grown(track);
  return { success: true, path: written?.path ?? null };
}

function whatIsMissing(): string | undefined {
  if (!isWhisperAvailable()) return 'Whisper not available. Reinstall the app.';
  if (!isFfmpegAvailable()) return 'ffmpeg not available. Reinstall the app.';
  return undefined;
}

async function transcribe(paths: string[]): Promise<TranscriptionResult> {
  const refuse = (error: string) => ({ success: false, transcript: '', error });
  const missing = whatIsMissing();
  if (missing) return refuse(missing);
  const [first] = paths;
  if (!first) return refuse('No chunks to transcribe');
  // Each path is checked, not just the first, because all of them are handed on to be read.
  const outsider = paths.find((path) => !recordingOf(path));
  if (outsider !== undefined) {
    console.warn('[Transcribe] Rejected path outside recordings dir:', outsider);
    return refuse('Invalid chunk path');
  }
  const recordingId = recordingOf(first)!;
  const result = transcribing.get(recordingId) ?? writeDown(recordingId, paths);
  // writeDown awaits before its finally runs, so the entry is set here before it is deleted there.
  transcribing.set(recordingId, result);
  return result;
}

async function writeDown(recordingId: string, paths: string[]): Promise<TranscriptionResult> {
  try {
    const result = await transcribeRecording(paths, live.get(recordingId));
    // Reached only when nothing was thrown; after an error the live transcript is kept for the
    // next try.
    live.delete(recordingId);
    return result;
  } finally {
    transcribing.delete(recordingId);
  }
}

async function cleanUp(paths: string[]) {
  // Many files of one recording become one folder. No paths at all means nothing to remove, which
  // counts as success.
  const recordings = new Set(paths.map(recordingOf));
  // Thrown before the first removal, so one outsider keeps everything in place; answering turns it
  // into success: false.
  if (recordings.has(undefined)) throw new Error('A path lies outside the recordings');
  const folders = [...recordings].map((recording) => join(recordingsRoot(), recording!));
  // One folder that can't be removed doesn't stop the others, and force lets a folder that is
  // already gone pass.
  const removals = await Promise.allSettled(
    folders.map((folder) => rm(folder, { recursive: true, force: true })),
  );
  const failed = removals.filter(({ status }) => status === 'rejected').length;
  if (failed > 0) console.warn(`[Cleanup] Partial failure: ${failed} of ${folders.length} dirs`);
  return { success: failed === 0 };
}

/** The recording in whose folder a file lies. */
function recordingOf(path: string): string | undefined {
  // resolve takes out any "..", and the separator after the root keeps out a sibling such as
  // "recordings-old".
  const [file, root] = [resolve(path), recordingsRoot() + sep];
  // Below the root, "a/x.webm" gives recording "a" with a rest; "x.webm" alone has no rest and so
  // belongs to no recording.
  const [recording, ...rest] = file.startsWith(root) ? file.slice(root.length).split(sep) : [];
  return rest.length > 0 ? recording : undefined;
}

/**
 * Ids become folder names, so something like "../../x" has to fail here.
 */
function idOf(recordingId: string): string {
  if (!isUuid(recordingId)) {
    throw new Error(`Not a recording's id: ${recordingId}`);
  }
  return recordingId;
}

/**
 * Types don't bind what a page sends at run time, so the name is compared before it is used for a
 * file.
 */
function trackNamed(name: string): RecordingTrack {
  if (name !== 'mic' && name !== 'sys') throw new Error(`No such track: ${name}`);
  return name;
}
