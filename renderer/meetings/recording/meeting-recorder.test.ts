/*
 * Drives a MeetingRecorder through its public state, the widget's callbacks and a faked sound
 * capture, and reads the outcome from that state and from one log. The fakes of the main process,
 * the backend and the capture write to `asked`, so a test can compare the order of steps across
 * all three. Before each test the bridge, the log and a connected recorder are made anew on fake
 * timers; a test then overrides single answers, records for some seconds and lets the clock run.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { BridgeApi } from '../../../bridge';
import type { NewMeeting, UnfinishedRecording } from '../../../bridge/meetings';
import { MeetingRecorder } from './meeting-recorder';
import type { captureSound, Stream } from './sound-capture';

const SEGMENTS = [{ speaker: 'You', timestamp: '00:01', text: 'hello' }];

/** What the main process was asked for, in its order. */
let asked: string[];
let bridge: ReturnType<typeof fakeMeetings>;
let widget: Record<'pause' | 'resume' | 'stop', () => void>;
let level: number;
let recorder: MeetingRecorder;
let signOut: () => void;
/**
 * Set only once capture has been called, so a test has to start a recording before it gives a
 * piece.
 */
let give: (stream: Stream, text: string) => void;
const capture = vi.fn<typeof captureSound>();
const apiProxy = vi.fn();

function fakeMeetings() {
  // Makes a fake that logs its name and arguments in one line: bytes are read as text and ids
  // become titles, so writing 'first' to the mic gives 'track first mic'. An answer set with
  // mockResolvedValueOnce bypasses this, and such a call leaves no line.
  const answer =
    <Args extends unknown[], Value>(name: string, value: Value) =>
    async (...args: Args) => {
      const told = args.map((one) => (one instanceof Uint8Array ? read(one) : titleOf(one)));
      asked.push([name, ...told].join(' '));
      return value;
    };
  const hear = (name: keyof typeof widget) => (react: () => void) => {
    widget[name] = react;
    return () => {};
  };
  return {
    recording: {
      checkPermissions: vi.fn(async () => ({ mic: true, screen: true })),
      start: vi.fn(async (id: string, { title }: NewMeeting): Promise<object> => {
        titles.set(id, title);
        asked.push(`start ${title}`);
        return { success: true, recordingsDir: '/a' };
      }),
      ensureMeeting: vi.fn(async (id: string) => ({ success: true, meetingId: titleOf(id) })),
      state: vi.fn(async () => ({ isRecording: false })),
      writeChunk: vi.fn(answer<[Uint8Array], object | null>('merged', {})),
      writeTrackChunk: vi.fn(answer<[Uint8Array, string], object>('track', { success: true })),
      stop: vi.fn(answer('stop', { chunkPaths: ['/a/1'] })),
      listChunks: vi.fn(answer<[string], string[]>('list', ['/a/1'])),
      cleanup: vi.fn(answer<[string[]], object>('cleanup', { success: true })),
      listUnfinished: vi.fn(async (): Promise<UnfinishedRecording[]> => []),
      giveUp: answer('give up', undefined),
      takeUp: answer('take up', undefined),
      showWidget: answer('show', undefined),
      hideWidget: answer('hide', undefined),
      sendAudioLevel: () => {},
      sendElapsed: (seconds: number) => void asked.push(`elapsed ${seconds}`),
      sendPausedState: (isPaused: boolean) => void asked.push(`paused ${isPaused}`),
      onPauseFromWidget: hear('pause'),
      onResumeFromWidget: hear('resume'),
      onStopFromWidget: hear('stop'),
    },
    transcribe: vi.fn(async () => ({ success: true, segments: SEGMENTS })),
  };
}
/** What each recording is of. */
const titles = new Map<unknown, string>();
/**
 * An id without a title stands for itself, and an array is joined by String, so ['/a/1'] is logged
 * as /a/1.
 */
const titleOf = (id: unknown) => titles.get(id) ?? String(id);
const read = (bytes: Uint8Array) => new TextDecoder().decode(bytes);

beforeEach(() => {
  // While timers are faked, vi.waitFor moves them on between its checks, so waiting also lets time
  // pass.
  vi.useFakeTimers();
  asked = [];
  widget = {} as typeof widget;
  level = 0.5;
  bridge = fakeMeetings();
  vi.stubGlobal('navigator', { platform: 'Linux' });
  vi.stubGlobal('window', {
    api: { meetings: bridge as unknown as BridgeApi, tindral: { apiProxy } },
  });
  apiProxy.mockReset().mockImplementation(async (method, path) => {
    asked.push(`${method} ${path}`);
    return { success: true };
  });
  capture.mockReset().mockImplementation(async ({ onPiece }) => {
    give = (stream, text) => onPiece(stream, new Blob([text]));
    let isPaused = false;
    return {
      level: () => level,
      pause: () => {
        isPaused = true;
      },
      resume: () => {
        isPaused = false;
      },
      // A paused capture gives no last piece, so 'last' is logged after a pause only if the
      // recorder resumes the capture before it stops it.
      stop: async () => (isPaused ? undefined : give('mic', 'last')),
      release: () => void asked.push('release'),
    };
  });
  recorder = new MeetingRecorder(capture);
  signOut = recorder.connect();
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const call = (title: string) => ({ title, calendar_event_id: title });
const record = async (id = 'A', seconds = 3) => {
  await recorder.now.value.startRecording(call(id));
  await vi.advanceTimersByTimeAsync(seconds * 1000);
};

test('a recording is written piece by piece, and becomes notes once its end is safe', async () => {
  await record();
  give('mic', 'first');
  await vi.waitFor(() => expect(asked).toContain('track first mic'));
  widget.pause();
  // The minute of the pause does not count: 3 seconds before it and 2 after it make 5.
  await vi.advanceTimersByTimeAsync(60_000);
  widget.resume();
  await vi.advanceTimersByTimeAsync(2000);
  expect(recorder.now.value.elapsed).toBe(5);
  widget.stop();
  await vi.waitFor(() => expect(recorder.now.value.processingStage).toBe('done'));
  // The whole order matters: the last piece is written before the capture is released and the
  // recording stopped, and the chunks are deleted only after the transcript was posted.
  expect(asked).toEqual([
    'start A',
    'elapsed 0',
    'show',
    'track first mic',
    'paused true',
    'elapsed 3',
    'paused false',
    'track last mic',
    'release',
    'hide',
    'stop',
    'list A',
    'POST /meetings/A/notes',
    'cleanup /a/1',
    'POST /meetings/A/structure',
  ]);
  await vi.advanceTimersByTimeAsync(1500);
  expect(recorder.now.value).toMatchObject({
    processingStage: null,
    isRecording: false,
    elapsed: 0,
  });
});

test('a piece that could not be written is told of, and comes again before the next', async () => {
  await record();
  // The refused write leaves no line, so the log below shows 'one' only as it is written the
  // second time.
  bridge.recording.writeTrackChunk.mockResolvedValueOnce({ success: false });
  give('sys', 'one');
  await vi.waitFor(() => expect(recorder.now.value.audioWarning).toContain('disk'));
  give('sys', 'two');
  await vi.waitFor(() => expect(recorder.now.value.audioWarning).toBeNull());
  expect(asked.slice(-2)).toEqual(['track one sys', 'track two sys']);
});

test('what a full disk can not take at the end waits until there is room', async () => {
  await record();
  widget.pause();
  const refused = { success: false };
  // Refused twice: stopping has to wait for the third try, since the main process must not be told
  // to stop while a piece is still unwritten.
  bridge.recording.writeTrackChunk.mockResolvedValueOnce(refused).mockResolvedValueOnce(refused);
  const stopped = recorder.now.value.stopRecording();
  await vi.waitFor(() => expect(recorder.now.value.audioWarning).toContain('disk'));
  expect(asked).not.toContain('stop');
  await vi.advanceTimersByTimeAsync(4000);
  await stopped;
  expect(asked.indexOf('track last mic')).toBeLessThan(asked.indexOf('stop'));
  expect(asked).toContain('track last mic');
});

test('what was cut off becomes notes at the next start, once the backend is there', async () => {
  // 'running' and 'given up' are passed over. 'cut' comes first and meets the failed answer set
  // below, so it waits for the second round after five minutes; 'saved' already has a transcript
  // and only has its sound deleted.
  bridge.recording.listUnfinished.mockResolvedValue(
    ['running', 'cut', 'saved', 'given up'].map((id) => ({
      ...{ recordingId: id, meetingId: id },
      isRecording: id === 'running',
      isGivenUp: id === 'given up',
    })),
  );
  const answers = apiProxy.getMockImplementation()!;
  apiProxy.mockImplementation(async (method, path, body) => {
    if (method !== 'GET') return answers(method, path, body);
    const notes = path.endsWith('saved') ? [{ transcript_segments: SEGMENTS }] : [];
    return { success: true, data: { id: 'a', notes } };
  });
  apiProxy.mockResolvedValueOnce({ success: false, error: 'fetch failed' });
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  new MeetingRecorder(capture).connect();
  await vi.waitFor(() => expect(asked).toEqual(['list saved', 'cleanup /a/1']));
  await vi.advanceTimersByTimeAsync(5 * 60_000);
  await vi.waitFor(() => expect(asked).toContain('POST /meetings/cut/structure'));
  expect(asked.filter((line) => line.startsWith('POST'))).toHaveLength(2);
});

test('what was said is not sent once its user has signed out, and stays for them', async () => {
  const signOut = recorder.connect();
  await record();
  // Signs out between the sending of the sound and the saving of its words, the point at which
  // makeNotes asks again whether it is cancelled.
  bridge.transcribe.mockImplementationOnce(async () => {
    signOut();
    return { success: true, segments: SEGMENTS };
  });
  await recorder.now.value.stopAndTranscribe();
  expect(bridge.transcribe).toHaveBeenCalled();
  // Not given up either: finishCutOff passes over recordings that are.
  expect(asked.filter((line) => /^(POST|give up|cleanup)/.test(line))).toEqual([]);
});

test('the next meeting ends the last one, whose notes are made all the same', async () => {
  await record('A');
  const stages: unknown[] = [];
  recorder.now.subscribe(() => stages.push(recorder.now.value.processingStage));
  bridge.transcribe.mockImplementationOnce(async () => {
    // It only takes their progress out of sight, until there is more of it.
    recorder.now.value.cancelProcessing();
    // Emptied here, so that 'structuring' below must have been shown after the progress was
    // hidden.
    stages.length = 0;
    return { success: true, segments: SEGMENTS };
  });
  // A double click.
  await Promise.all([record('B'), recorder.now.value.startRecording(call('C'))]);
  await recorder.now.value.startRecording(call('B'));
  expect(recorder.now.value).toMatchObject({ isStarting: false, isRecording: true });
  await vi.waitFor(() => expect(asked).toContain('POST /meetings/A/structure'));
  expect(stages).toContain('structuring');
  expect(asked.filter((line) => line.startsWith('start'))).toEqual(['start A', 'start B']);
  expect(asked.indexOf('stop')).toBeLessThan(asked.indexOf('start B'));
});

test('notes that were given up are not saved, whatever is recorded next', async () => {
  let finish = (_: { success: boolean; segments: typeof SEGMENTS }) => {};
  // Holds back the transcript of A until finish is called. The executor runs at once, so finish is
  // set before the promise is used.
  bridge.transcribe.mockReturnValueOnce(
    new Promise((resolve) => {
      finish = resolve;
    }),
  );
  await record('A');
  const notes = recorder.now.value.stopAndTranscribe();
  await vi.waitFor(() => expect(bridge.transcribe).toHaveBeenCalled());
  recorder.now.value.cancelProcessing();
  await record('B');
  void recorder.now.value.stopAndTranscribe();
  // A's words arrive after B has been recorded and stopped. A cancellation that B's start had
  // cleared would let them be saved.
  finish({ success: true, segments: SEGMENTS });
  await notes;
  await vi.waitFor(() => expect(asked).toContain('POST /meetings/B/structure'));
  expect(asked).not.toContain('POST /meetings/A/notes');
  expect(asked).toContain('give up A');
});

// The failures are functions because the table is read before beforeEach has made a bridge.
test.each([
  [
    'no words',
    () => bridge.transcribe.mockResolvedValue({ success: false, segments: [] }),
    'No words',
    ['give up A'],
  ],
  [
    'a backend that refuses',
    () => apiProxy.mockResolvedValue({ success: false, error: 'Read only' }),
    'Read only',
    [],
  ],
])('%s: one reads why, and the sound is kept', async (_, fail, reason, givenUp) => {
  fail();
  await record();
  await recorder.now.value.stopAndTranscribe();
  expect(recorder.now.value).toMatchObject({
    processingStage: null,
    error: expect.stringMatching(new RegExp(`${reason}.*kept`)),
  });
  expect(bridge.recording.cleanup).not.toHaveBeenCalled();
  // Only a recording without words is given up. One the backend refused stays open for
  // finishCutOff to try again.
  expect(asked.filter((line) => line.startsWith('give up'))).toEqual(givenUp);
});

// Each case fails one step later than the one before. In the second one 'start A' is missing
// because the replaced answer does not log.
test.each([
  [
    'no microphone',
    () => bridge.recording.checkPermissions.mockResolvedValue({ mic: false, screen: true }),
    'Microphone permission',
    [],
  ],
  [
    'no folder',
    () => bridge.recording.start.mockResolvedValue({ success: false }),
    'prepare',
    ['hide', 'stop'],
  ],
  [
    'no sound',
    () => capture.mockRejectedValue(new Error('No audio sources')),
    'No audio',
    ['start A', 'hide', 'stop'],
  ],
])('%s: nothing is left open', async (_, fail, reason, expected) => {
  fail();
  await record();
  const { isRecording, isStarting, error } = recorder.now.value;
  expect([isRecording, isStarting, asked]).toEqual([false, false, expected]);
  expect(error).toContain(reason);
  recorder.now.value.dismissError();
  expect(recorder.now.value.error).toBeNull();
});

test('trouble with the sound is told while it lasts', async () => {
  level = 0;
  await record('A', 5);
  // Neither five silent seconds nor the 20 of the pause leave a warning; six more after it do.
  widget.pause();
  await vi.advanceTimersByTimeAsync(20_000);
  // Nobody listens during a pause.
  expect(recorder.now.value.audioWarning).toBeNull();
  widget.resume();
  await vi.advanceTimersByTimeAsync(6_000);
  const { onMissing } = capture.mock.lastCall![0];
  onMissing('sys', true);
  expect(recorder.now.value.audioWarning).toMatch(/No audio detected.*only microphone/);
  recorder.now.value.dismissError();
  await vi.advanceTimersByTimeAsync(200);
  expect(recorder.now.value.error).toBeNull();
  // Sound is heard again, so the silence warning goes and the two missing sources remain, system
  // audio first.
  level = 0.3;
  await vi.advanceTimersByTimeAsync(200);
  onMissing('mic', true);
  expect(recorder.now.value.audioWarning).toMatch(/^System audio.*No microphone/);
  onMissing('sys', false);
  expect(recorder.now.value.audioWarning).toMatch(/^No microphone/);
  // Stopping clears the warning, though the microphone is still missing and the level is back at
  // 0.
  level = 0;
  await recorder.now.value.stopRecording();
  expect(recorder.now.value.audioWarning).toBeNull();
});

test('a recording in which nothing was heard ends with a word about that, and no notes', async () => {
  level = 0;
  await record();
  await recorder.now.value.stopAndTranscribe();
  expect(recorder.now.value).toMatchObject({ isRecording: false, processingStage: null });
  expect(recorder.now.value.error).toContain('No sound was heard');
  expect(bridge.transcribe).not.toHaveBeenCalled();

  // Once its notes are wanted, a backend that is away must not end that.
  expect(asked).toContain('give up A');
  const { makeNotes } = recorder.now.value;
  // Asked for twice at once, the notes are still saved only once. The bare 'A' works as an id
  // because titleOf leaves unknown ids as they are.
  await Promise.all([makeNotes('A'), makeNotes('A')]);
  expect(asked).toContain('take up A');
  const saved = () => asked.filter((line) => line === 'POST /meetings/A/notes').length;
  expect(saved()).toBe(1);
  // Whoever has given them up may want them after all, also before that has come to its end.
  let again: Promise<void> | undefined;
  bridge.transcribe.mockImplementationOnce(async () => {
    recorder.now.value.cancelProcessing();
    again = makeNotes('A');
    return { success: true, segments: SEGMENTS };
  });
  // Of the cancelled run and the one begun inside it, just one saves, taking the count from 1 to
  // 2.
  await makeNotes('A');
  await again;
  expect(saved()).toBe(2);
});

test('nothing listens on once its user has signed out, however far it was', async () => {
  await record('A');
  signOut();
  // These are the last three lines, so no notes are made: that would begin with 'list A'.
  await vi.waitFor(() => expect(asked.slice(-3)).toEqual(['release', 'hide', 'stop']));
  expect(recorder.now.value.isRecording).toBe(false);

  signOut = recorder.connect();
  // Not awaited, so signing out comes while the start is still under way. The recording is begun
  // and then closed again.
  const starting = record('B');
  signOut();
  await starting;
  expect(asked.slice(-4)).toEqual(['start B', 'release', 'hide', 'stop']);
  expect(recorder.now.value.isRecording).toBe(false);
});

test('a page that was loaded anew closes the recording it has lost', async () => {
  // The main process still records while the new page knows nothing of it.
  bridge.recording.state.mockResolvedValue({ isRecording: true });
  const reloaded = new MeetingRecorder(capture);
  reloaded.connect();
  await vi.waitFor(() => expect(asked).toEqual(['hide', 'stop']));
  expect(reloaded.now.value.error).toContain('cut off');
});
