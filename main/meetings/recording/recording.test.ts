/*
 * Calls the recording handlers as a page would, with speech that beforeAll makes once and ffmpeg
 * cuts into WebM. Sign-in and the channel layer are mocked, while files, programs and transcripts
 * are real. The tests share one folder, the ids A and B and the modules' state, so their order
 * matters: the API client, for one, is created midway and stays. Most of them start a recording,
 * send pieces, stop, and then look at the transcript or the files.
 */
import { execFileSync } from 'node:child_process';
import {
  existsSync,
  mkdirSync,
  readFileSync,
  rmdirSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join } from 'node:path';
import { app } from 'electron';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { BridgeRequests } from '../../../bridge';
import type { RecordingTrack, TranscriptSegment } from '../../../bridge/meetings';
import { newFolder } from '../../../bridge/shared/folder-fixture';
import { madeUpCall, speakCall } from '../../../standins/electron/made-up-call';
import { createApiClient, TindralApiClient } from '../../backend/api-client';
import { registerRecordingChannels } from './channels';
import { transcribeAudio } from './speech-to-text';

/**
 * Tests change the id to switch users; signOut becomes whatever the channels register with
 * onEnded.
 */
const user = { id: 'ada', signOut: () => {} };
// Vitest lifts mocks above the imports, so user may be touched only inside functions that are
// called later.
vi.mock('../../sign-in/auth-service', () => ({
  getAuthService: () => ({
    getUserId: () => user.id,
    onEnded: (react: () => void) => {
      user.signOut = react;
    },
  }),
}));
const handlers = new Map<string, unknown>();
vi.mock('../../shell/channels', () => ({
  handle: (channel: string, handler: unknown) => handlers.set(channel, handler),
  listen: () => {},
  safeSend: () => {},
}));
/**
 * Takes names, arguments and answers from the bridge's types. Some handlers, such as state, answer
 * without a promise, which await takes just as well.
 */
const ask = <Channel extends keyof BridgeRequests>(
  channel: Channel,
  ...args: Parameters<BridgeRequests[Channel]>
) =>
  (handlers.get(channel) as (...args: unknown[]) => unknown)(...args) as Promise<
    Awaited<ReturnType<BridgeRequests[Channel]>>
  >;

const record = (id: string) => ask('meetings:recording:start', id, { title: 'Call' });

/**
 * Real UUIDs, since idOf refuses anything else.
 */
const A = '0b9f6a52-7c1e-4d0a-8f53-5a1f2b7c9e1a';
const B = '0b9f6a52-7c1e-4d0a-8f53-5a1f2b7c9e1b';

let folder: string;
/** Each track as a browser records it: one stream of WebM. */
let sound: Record<RecordingTrack | 'both', Uint8Array>;

beforeAll(async () => {
  folder = newFolder('recording');
  // findWhisper turns to this folder only when program and model are not both found in the usual
  // places.
  vi.stubEnv('TINDRAL_WHISPER_DIR', join(import.meta.dirname, '../../../standins/whisper'));
  app.setPath('userData', folder);
  registerRecordingChannels();
  const { you, other } = await speakCall(madeUpCall.slice(0, 5), folder);
  // Makes sound, unlike the outer record, which starts a recording. Each call overwrites the same
  // file, so its bytes are read before the next one.
  const record = (...files: string[]) => {
    const output = join(folder, 'track.webm');
    const inputs = files.flatMap((file) => ['-i', file]);
    const mix = ['-filter_complex', `amix=inputs=${files.length}`];
    // Written as a live stream in clusters of at most a second.
    const format = ['-c:a', 'libopus', '-live', '1', '-cluster_time_limit', '1000'];
    execFileSync('ffmpeg', ['-v', 'error', '-y', ...inputs, ...mix, ...format, output]);
    return new Uint8Array(readFileSync(output));
  };
  sound = { mic: record(you), sys: record(other), both: record(you, other) };
});
afterAll(() => {
  vi.unstubAllEnvs();
});

/**
 * Takes words from both speakers in turn, so it fails if a track is lost or the order is wrong;
 * what lies between may be heard differently.
 */
const WORDS = /good morning.*very well.*thirty people.*your budget.*thousand/;

/** Cut anywhere, as slices are. */
const inPieces = (bytes: Uint8Array, count: number) =>
  Array.from({ length: count }, (_, index) =>
    bytes.slice((bytes.length * index) / count, (bytes.length * (index + 1)) / count),
  );

/**
 * The pieces are sent without waiting for one another, so they have to be written in the order of
 * the calls. Three are fewer than PIECES_AT_ONCE: listening begins only at the stop.
 */
const sendTrack = async (track: RecordingTrack, pieces = 3) => {
  await Promise.all(
    inPieces(sound[track], pieces).map((piece) =>
      ask('meetings:recording:transcribe-track-chunk', piece, track),
    ),
  );
};

const transcriptOf = async (recordingId: string) => {
  const paths = await ask('meetings:recording:listChunks', recordingId);
  return (await ask('meetings:transcribe', paths)).segments;
};

const wordsOf = (segments: TranscriptSegment[] = []) => segments.map(({ text }) => text).join(' ');

test('a recording tells who said what, in turn, and leaves nothing behind', async () => {
  const { recordingsDir } = await record(A);
  // No bit may be set for the group or for others.
  expect(statSync(dirname(recordingsDir)).mode & 0o077).toBe(0);
  await Promise.all([sendTrack('mic'), sendTrack('sys')]);
  await ask('meetings:recording:stop');

  const segments = (await transcriptOf(A))!;
  expect(segments.map(({ speaker }) => speaker)).toEqual([
    'Speaker',
    'You',
    'Speaker',
    'You',
    'Speaker',
  ]);
  expect(wordsOf(segments)).toMatch(WORDS);
  // Whoever gives up on the notes and then wants them does not wait for the first try to end.
  const [again, andAgain] = await Promise.all([transcriptOf(A), transcriptOf(A)]);
  // The first transcript used up the live one, so these come from the track files.
  expect([again, andAgain].map((one) => one?.[1]?.speaker)).toEqual(['You', 'You']);
  const paths = await ask('meetings:recording:listChunks', A);
  // Cleanup is given files but removes the folder they lie in.
  expect(await ask('meetings:recording:cleanup', paths)).toEqual({ success: true });
  expect(existsSync(recordingsDir)).toBe(false);
});

test('a meeting that begins before the last one is written down changes nothing of that', async () => {
  await record(A);
  await sendTrack('mic');
  await ask('meetings:recording:stop');
  // A's transcript hasn't been asked for yet; its LiveTranscript must keep to A's files while B
  // records.
  await record(B);
  expect(await ask('meetings:recording:state')).toMatchObject({ isRecording: true, meetingId: B });
  await sendTrack('sys');
  await ask('meetings:recording:stop');
  const [a, b] = await Promise.all([transcriptOf(A), transcriptOf(B)]);
  // A got only the microphone and B only the other side, so words in the wrong recording would
  // break these patterns.
  expect([wordsOf(a), wordsOf(b)]).toEqual([
    expect.stringMatching(/^yes .*this year$/),
    expect.stringMatching(/^good morning.*dollars$/),
  ]);
});

test('what is written down in two pieces loses no word', async () => {
  const track = join(folder, 'whole.webm');
  writeFileSync(track, sound.sys);
  const first = await transcribeAudio([track], { isOpen: true });
  expect(first.end).toBeGreaterThan(8);
  // Goes on from the second where the first piece ended, as TrackTranscript does.
  const rest = await transcribeAudio([track], { from: first.end });
  // The s flag lets the dots run across the line breaks between timed lines.
  expect(`${first.text} ${rest.text}`).toMatch(/hear me.*thirty people.*better plan.*thousand/s);
});

test('a length that makes no whole number of milliseconds is no hindrance', async () => {
  const track = join(folder, 'tone.webm');
  // The -f wav decides the format, whatever the file's name says.
  const tone = ['-f', 'lavfi', '-i', 'sine=duration=16.26', '-f', 'wav', track];
  execFileSync('ffmpeg', ['-v', 'error', '-y', ...tone]);
  expect(await transcribeAudio([track])).toMatchObject({ end: 16.26 });
});

test('without its tracks, all of the mixed recording is written down', async () => {
  // Capitals are valid in an id too.
  await record(B.toUpperCase());
  // No track is named, so neither track has sound: texts() yields null, both track texts are
  // undefined, and transcribeRecording goes on to the mixed recording.
  for (const piece of inPieces(sound.both, 12)) await ask('meetings:recording:chunk', piece);
  await ask('meetings:recording:stop');
  const segments = await transcriptOf(B.toUpperCase());
  // every is true of an empty list as well; the words below prove that there are segments.
  expect(segments?.every(({ speaker }) => speaker === 'Speaker')).toBe(true);
  expect(wordsOf(segments)).toMatch(WORDS);
});

test('a recording waits for its notes, for its own user, until it is given up', async () => {
  const unfinished = () => ask('meetings:recording:listUnfinished');
  // No API client has been created up to here, so the meeting has no id yet.
  const kept = { recordingId: A, meetingId: null, isGivenUp: false };
  await record(A);
  await sendTrack('mic', 1);
  expect(await unfinished()).toContainEqual({ ...kept, isRecording: true });
  // Runs the reaction to the end of the sign-in, which stops the capture but keeps the recording.
  user.signOut();
  expect(await unfinished()).toContainEqual({ ...kept, isRecording: false });
  user.id = 'ben';
  expect(await unfinished()).toEqual([]);
  user.id = 'ada';
  await ask('meetings:recording:giveUp', A);
  expect(await unfinished()).toContainEqual({ ...kept, isRecording: false, isGivenUp: true });
  // Giving up deletes nothing: the one track file is still listed.
  expect(await ask('meetings:recording:listChunks', A)).toHaveLength(1);
  await ask('meetings:recording:takeUp', A);
  expect(await unfinished()).toContainEqual({ ...kept, isRecording: false });
});

test('the backend hears of a meeting once, late if it has to; older recordings bear its id', async () => {
  createApiClient('http://backend.invalid');
  const create = vi.spyOn(TindralApiClient.prototype, 'request');
  // The request that start sends by itself fails; the ones after it succeed.
  create.mockRejectedValueOnce(new Error('fetch failed')).mockResolvedValue({ id: B });
  const created = () => ask('meetings:recording:ensureMeeting', A);
  expect(await record(A)).toMatchObject({ success: true });
  // The first call waits for start's failed try and then creates the meeting; the second waits for
  // the first and gets its id. That makes two requests, and the later call adds none.
  expect(await Promise.all([created(), created()])).toEqual(
    Array(2).fill({ success: true, meetingId: B }),
  );
  expect(await created()).toMatchObject({ meetingId: B });
  expect(create.mock.calls.map(([, path, meeting]) => [path, meeting])).toEqual(
    Array(2).fill(['/meetings/', { title: 'Call' }]),
  );
  // The next start knows it without the backend.
  vi.resetModules();
  // Modules loaded anew have neither the folder nor the earlier creations, so the id can come only
  // from meeting.json.
  (await import('electron')).app.setPath('userData', folder);
  const nextStart = await import('./meeting-record');
  expect(await nextStart.ensureMeeting(A)).toBe(B);
  await ask('meetings:recording:stop');
  // Without this file the recording's own id counts as the meeting's.
  rmSync(join(folder, 'recordings', A, 'meeting.json'));
  expect(await ask('meetings:recording:listUnfinished')).toContainEqual({
    recordingId: A,
    meetingId: A,
    isRecording: false,
    isGivenUp: false,
  });
});

test('nothing outside the recordings is read or deleted, nor written without a recording', async () => {
  const inside = join(folder, 'recordings', A, 'x.webm');
  // Beside the recordings, in a folder of another name, directly in the root, and out of it by
  // "..": each is paired with a valid path, so it alone can be the reason for the refusal.
  for (const path of [
    join(folder, 'you.wav'),
    join(folder, 'elsewhere', A, 'you.wav'),
    join(folder, 'recordings', 'x.webm'),
    `${inside}/../../../you.wav`,
  ]) {
    expect(await ask('meetings:transcribe', [inside, path])).toMatchObject({
      error: 'Invalid chunk path',
    });
    expect(await ask('meetings:recording:cleanup', [inside, path])).toEqual({ success: false });
  }
  expect(existsSync(join(folder, 'you.wav'))).toBe(true);
  expect((await record('../../x')).success).toBe(false);
  // Nothing is being recorded here, so there is nowhere to write the piece.
  expect(await ask('meetings:recording:chunk', sound.mic)).toBeNull();
  expect(await ask('meetings:recording:state')).toMatchObject({ isRecording: false });

  await record(A);
  // The cast gets past the compiler what a page could send at run time. A recording is under way,
  // so only the name can be refused.
  const track = '/../../../you' as RecordingTrack;
  expect(await ask('meetings:recording:chunk', sound.mic, track)).toBeNull();
  expect(await ask('meetings:recording:transcribe-track-chunk', sound.mic, track)).toMatchObject({
    success: false,
  });
  await ask('meetings:recording:stop');
});

test('a piece that could not be written comes again, and the rest after it', async () => {
  const { recordingsDir } = await record(A);
  const file = join(recordingsDir, 'track-mic-cumulative.webm');
  rmSync(file, { force: true });
  // A folder in the file's place makes the write fail.
  mkdirSync(file);
  const pieces = inPieces(sound.mic, 3);
  const send = (piece: Uint8Array) =>
    ask('meetings:recording:transcribe-track-chunk', piece, 'mic');
  expect(await send(pieces[0]!)).toMatchObject({ success: false });
  rmdirSync(file);
  // The failed piece is sent again first, and each waits for the one before.
  for (const piece of pieces) expect(await send(piece)).toMatchObject({ success: true });
  await ask('meetings:recording:stop');
  // Equal bytes show that the failed piece left nothing behind and that none is missing or
  // doubled.
  expect(readFileSync(file).equals(sound.mic)).toBe(true);
});

test('who lacks a program hears which, and the sound is kept', async () => {
  // This folder holds neither whisper's program nor its model.
  vi.stubEnv('TINDRAL_WHISPER_DIR', folder);
  const started = await record(A);
  expect(started).toMatchObject({
    success: true,
    warning: expect.stringContaining('Whisper not available'),
  });
  await sendTrack('mic', 1);
  const { chunkPaths } = await ask('meetings:recording:stop');
  expect(await ask('meetings:transcribe', chunkPaths)).toMatchObject({ success: false });
  // The whole track is on disk although it couldn't be transcribed.
  expect(readFileSync(chunkPaths[0]!)).toHaveLength(sound.mic.length);
});
