import { existsSync } from 'node:fs';
import { mkdir, open, readdir, readFile, rename, writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { app } from 'electron';
import type { RecordingState, RecordingTrack } from '../../../bridge/meetings';

/** The recording that is being written. There is one at a time. */
interface Capture {
  recordingId: string;
  folder: string;
  /** The number of the next piece of the mixed recording. */
  nextChunk: number;
  paths: Set<string>;
  tracks: Record<RecordingTrack, { size: number; written: Promise<unknown> }>;
}

let current: Capture | undefined;

/** Holds a folder for each recording whose sound is still needed. */
export const recordingsRoot = () => join(app.getPath('userData'), 'recordings');

export const getRecordingsDirPath = (recordingId: string) => join(recordingsRoot(), recordingId);

/** Says whose recording a folder holds, for as long as notes are to be made of it. */
const OWNER = 'owner';
/** The same once nobody wants notes of it. */
const GIVEN_UP = 'given-up';

/** Yields the folder that the recording goes to. */
export async function startCapture(recordingId: string, userId: string): Promise<string> {
  // Nothing counts as recorded before it can be written.
  const folder = await ensureRecordingsDir(recordingId);
  await writeFile(join(folder, OWNER), userId, { mode: 0o600 });
  const track = () => ({ size: 0, written: Promise.resolve() });
  current = {
    recordingId,
    folder,
    nextChunk: 0,
    paths: new Set(),
    tracks: { mic: track(), sys: track() },
  };
  return folder;
}

/** Writes a piece of the mixed recording, or with a track name all of that track. */
export async function writeAudioChunk(bytes: Uint8Array, track?: RecordingTrack) {
  const capture = current;
  if (!capture) return null;
  const index = capture.nextChunk;
  const path = join(capture.folder, track ? `track-${track}.webm` : `chunk-${index}.webm`);
  const begun = performance.now();
  await writeFile(path, bytes, { mode: 0o600 });
  logTime(path, bytes, begun);
  if (!track) capture.nextChunk++;
  capture.paths.add(path);
  return { path, index };
}

/**
 * Adds a piece to a track's one file, after the pieces that came before it. A piece that could not be
 * written whole leaves no trace: it can come again.
 */
export async function appendToTrack(bytes: Uint8Array, name: RecordingTrack) {
  const capture = current;
  if (!capture) return null;
  const track = capture.tracks[name];
  const path = trackFile(capture.recordingId, name);
  const write = async () => {
    const begun = performance.now();
    const file = await open(path, track.size ? 'r+' : 'w', 0o600);
    try {
      let done = 0;
      while (done < bytes.length) {
        done += (await file.write(bytes, done, bytes.length - done, track.size + done))
          .bytesWritten;
      }
      track.size += done;
    } finally {
      await file.close();
    }
    capture.paths.add(path);
    logTime(path, bytes, begun);
  };
  const written = track.written.then(write);
  track.written = written.catch(() => {});
  await written;
  return { path };
}

export function stopCapture(): { chunkPaths: string[] } {
  const chunkPaths = [...(current?.paths ?? [])];
  current = undefined;
  return { chunkPaths };
}

export function getRecordingState(): RecordingState {
  return {
    isRecording: current !== undefined,
    meetingId: current?.recordingId ?? null,
    chunkCount: current?.paths.size ?? 0,
  };
}

export const trackFile = (recordingId: string, track: RecordingTrack) =>
  join(getRecordingsDirPath(recordingId), `track-${track}-cumulative.webm`);

const GROWING_TRACK = /^track-(mic|sys)-cumulative\.webm$/i;
const WHOLE_TRACK = /^track-(mic|sys)\.webm$/i;
const CHUNK = /^chunk-(\d+)\.webm$/i;

/** A recording's files: its tracks first, then the pieces of the mixed recording in their order. */
export async function listChunkPathsForMeeting(recordingId: string): Promise<string[]> {
  const folder = getRecordingsDirPath(recordingId);
  const names = await readdir(folder).catch((): string[] => []);
  const number = (name: string) => Number(CHUNK.exec(name)?.[1]);
  return [
    ...names.filter((name) => GROWING_TRACK.test(name)),
    ...names.filter((name) => WHOLE_TRACK.test(name)),
    ...names.filter((name) => CHUNK.test(name)).sort((a, b) => number(a) - number(b)),
  ].map((name) => join(folder, name));
}

function logTime(path: string, { length }: Uint8Array, begun: number): void {
  if (process.env.RECORDING_PERF_DEBUG !== '1') return;
  const took = (performance.now() - begun).toFixed(1);
  console.log(
    `[RecPerf] disk write ${basename(path)}: ${Math.round(length / 1024)}KB in ${took}ms`,
  );
}

/** The user's recordings that are not written down yet, the running one included. */
export const listUnfinished = (userId: string) => recordingsOf(userId, OWNER);

export const listGivenUp = (userId: string) => recordingsOf(userId, GIVEN_UP);

async function recordingsOf(userId: string, mark: string): Promise<string[]> {
  const recordings = await readdir(recordingsRoot()).catch((): string[] => []);
  const owners = await Promise.all(
    recordings.map((recording) =>
      readFile(join(getRecordingsDirPath(recording), mark), 'utf8').catch(() => null),
    ),
  );
  return recordings.filter((_, index) => owners[index] === userId);
}

/** No notes are to be made of a recording any more. Its sound stays. */
export const giveUp = (recordingId: string) => changeMark(recordingId, OWNER, GIVEN_UP);

/** Its notes are wanted after all. */
export const takeUp = (recordingId: string) => changeMark(recordingId, GIVEN_UP, OWNER);

async function changeMark(recordingId: string, from: string, to: string): Promise<void> {
  const folder = getRecordingsDirPath(recordingId);
  // One that has its notes is gone.
  if (existsSync(join(folder, from))) await rename(join(folder, from), join(folder, to));
}

/** What was said in a meeting is for this user's eyes only. */
async function ensureRecordingsDir(recordingId: string): Promise<string> {
  const folder = getRecordingsDirPath(recordingId);
  await mkdir(folder, { recursive: true, mode: 0o700 });
  return folder;
}
