import type { RecordingTrack } from '../../../bridge/meetings';

/** What is recorded: each side of a call by itself, and both together. */
export type Stream = RecordingTrack | 'merged';

/** The sound that a recording is made of, while it comes in. */
export interface SoundCapture {
  /** How loud it is now, from 0 to 1. */
  level: () => number;
  pause: () => void;
  resume: () => void;
  /** Resolves once the last piece of each stream has been handed over. */
  stop: () => Promise<void>;
  /** Gives back the microphone and everything else. */
  release: () => void;
}

interface Options {
  captureSystemAudio: boolean;
  /** Told when a wanted side of the call is not heard, and when it is again. */
  onMissing: (track: RecordingTrack, isMissing: boolean) => void;
  onPiece: (stream: Stream, piece: Blob) => void;
  onError: () => void;
}

const CHUNK_INTERVAL_MS = 60_000;
/** What has not left the page is lost with it. */
const TRACK_INTERVAL_MS = 1_000;
/** A headset that was unplugged comes back, or another microphone takes its place. */
const MICROPHONE_AGAIN_MS = 2_000;
const SAMPLE_RATE = 48_000;
const MICROPHONE_GAIN = 0.8;
const isOn = (key: string) => globalThis.localStorage?.getItem(key) === '1';
const LOW_BITRATE = isOn('RECORDING_LOW_BITRATE');
const PERF_DEBUG = isOn('RECORDING_PERF_DEBUG');

export async function captureSound(options: Options): Promise<SoundCapture> {
  const captured = options.captureSystemAudio ? await captureSystem() : null;
  const microphone = await captureMicrophone().catch((error) => {
    console.warn('[Recording] Microphone capture not available:', error);
    return null;
  });
  // It may have ended while the microphone was being opened.
  const system = captured && isLive(captured) ? captured : null;
  if (!system && !microphone) {
    throw new Error(
      'No audio sources available. Please grant microphone and screen recording permissions.',
    );
  }
  try {
    return record(system, microphone, options);
  } catch (error) {
    close(system);
    close(microphone);
    throw error;
  }
}

async function captureSystem(): Promise<MediaStream | null> {
  try {
    const system = await navigator.mediaDevices.getDisplayMedia({ audio: true, video: true });
    // A picture comes with it, wanted or not.
    for (const track of system.getVideoTracks()) {
      track.stop();
      system.removeTrack(track);
    }
    if (isLive(system)) return system;
    console.warn('[Recording] The system gave no sound');
  } catch (error) {
    console.warn('[Recording] The system’s sound could not be captured:', error);
  }
  return null;
}

const isLive = (stream: MediaStream) =>
  stream.getAudioTracks().some(({ readyState }) => readyState === 'live');

function captureMicrophone(): Promise<MediaStream> {
  const audio = {
    echoCancellation: true,
    noiseSuppression: true,
    autoGainControl: false,
    sampleRate: SAMPLE_RATE,
  };
  return navigator.mediaDevices.getUserMedia({ audio });
}

function close(stream: MediaStream | null): void {
  for (const track of stream?.getTracks() ?? []) track.stop();
}

/** Not when it is closed from here. */
function onEnd(stream: MediaStream, react: () => void): void {
  for (const track of stream.getAudioTracks()) track.onended = react;
}

function record(
  system: MediaStream | null,
  microphone: MediaStream | null,
  { captureSystemAudio, onMissing, onPiece, onError }: Options,
): SoundCapture {
  const context = new AudioContext({ sampleRate: SAMPLE_RATE });
  // A recording may begin without a click in the page.
  void context.resume();
  const analyser = new AnalyserNode(context, { fftSize: 128, smoothingTimeConstant: 0.8 });
  const outputs = {
    merged: context.createMediaStreamDestination(),
    mic: context.createMediaStreamDestination(),
    sys: context.createMediaStreamDestination(),
  };
  const feed = (source: AudioNode, track: RecordingTrack) => {
    for (const output of [outputs.merged, analyser, outputs[track]]) source.connect(output);
  };
  let isOver = false;
  if (system) {
    feed(context.createMediaStreamSource(system), 'sys');
    onEnd(system, () => onMissing('sys', true));
  }
  onMissing('sys', captureSystemAudio && !system);

  const quieter = new GainNode(context, { gain: MICROPHONE_GAIN });
  feed(quieter, 'mic');
  const hear = (found: MediaStream | null) => {
    if (isOver) return close(found);
    microphone = found;
    onMissing('mic', !found);
    if (!found) return void setTimeout(findMicrophone, MICROPHONE_AGAIN_MS);
    context.createMediaStreamSource(found).connect(quieter);
    onEnd(found, () => {
      onMissing('mic', true);
      void findMicrophone();
    });
  };
  const findMicrophone = async () => {
    if (!isOver) hear(await captureMicrophone().catch(() => null));
  };
  hear(microphone);
  // A track without a source is silent: it must last as long as the others all the same.
  const silence = new ConstantSourceNode(context, { offset: 0 });
  for (const output of Object.values(outputs)) silence.connect(output);
  silence.start();

  const opus = 'audio/webm;codecs=opus';
  const format = {
    mimeType: MediaRecorder.isTypeSupported(opus) ? opus : 'audio/webm',
    ...(LOW_BITRATE && { audioBitsPerSecond: 32_000 }),
  };
  if (PERF_DEBUG) {
    const bitrate = LOW_BITRATE ? '32kbps' : 'default';
    console.log(`[RecPerf] Dual-track recording mimeType=${format.mimeType} bitrate=${bitrate}`);
  }
  const recorderOf = (stream: Stream) => {
    const recorder = new MediaRecorder(outputs[stream].stream, format);
    recorder.ondataavailable = ({ data }) => {
      if (data.size > 0) onPiece(stream, data);
    };
    return recorder;
  };
  const merged = recorderOf('merged');
  const tracks = [recorderOf('mic'), recorderOf('sys')];
  const recorders = [merged, ...tracks];
  merged.onerror = onError;
  merged.start(CHUNK_INTERVAL_MS);
  for (const track of tracks) track.start(TRACK_INTERVAL_MS);

  const samples = new Uint8Array(analyser.fftSize);
  return {
    level: () => {
      analyser.getByteTimeDomainData(samples);
      const squares = samples.reduce((sum, sample) => sum + ((sample - 128) / 128) ** 2, 0);
      return Math.min(1, 5 * Math.sqrt(squares / samples.length));
    },
    pause: () => {
      for (const recorder of recorders) if (recorder.state === 'recording') recorder.pause();
    },
    resume: () => {
      for (const recorder of recorders) if (recorder.state === 'paused') recorder.resume();
    },
    stop: async () => {
      await finish(merged);
      await Promise.all(tracks.map(finish));
    },
    release: () => {
      isOver = true;
      close(system);
      close(microphone);
      context.close().catch(() => {});
    },
  };
}

/** Ends a recorder; its last piece comes before it says that it has stopped. */
function finish(recorder: MediaRecorder): Promise<void> {
  if (recorder.state === 'inactive') return Promise.resolve();
  return new Promise((resolve) => {
    recorder.onstop = () => resolve();
    recorder.stop();
  });
}
