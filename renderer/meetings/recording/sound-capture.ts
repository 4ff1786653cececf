import type { RecordingTrack } from '../../../bridge/meetings';

/** What is recorded: each side of a call by itself, and both together. */
export type Stream = RecordingTrack | 'merged';

/** The sound that a recording is made of, while it comes in. */
export interface SoundCapture {
  hasSystem: boolean;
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
  /** Told why the system's sound can't be had, in words for the user. */
  onProblem: (text: string) => void;
  onPiece: (stream: Stream, piece: Blob) => void;
  onError: () => void;
}

const CHUNK_INTERVAL_MS = 60_000;
/** What has not left the page is lost with it. */
const TRACK_INTERVAL_MS = 1_000;
const SAMPLE_RATE = 48_000;
const MICROPHONE_GAIN = 0.8;
const isOn = (key: string) => globalThis.localStorage?.getItem(key) === '1';
const LOW_BITRATE = isOn('RECORDING_LOW_BITRATE');
const PERF_DEBUG = isOn('RECORDING_PERF_DEBUG');

export async function captureSound(options: Options): Promise<SoundCapture> {
  const system = options.captureSystemAudio ? await captureSystem(options.onProblem) : null;
  const microphone = await captureMicrophone();
  if (!system && !microphone) {
    throw new Error(
      'No audio sources available. Please grant microphone and screen recording permissions.',
    );
  }
  const release = () => {
    for (const track of [system, microphone].flatMap((stream) => stream?.getTracks() ?? [])) {
      track.stop();
    }
  };
  try {
    return { ...record(system, microphone, release, options), hasSystem: system !== null };
  } catch (error) {
    release();
    throw error;
  }
}

async function captureSystem(onProblem: Options['onProblem']): Promise<MediaStream | null> {
  try {
    const system = await navigator.mediaDevices.getDisplayMedia({ audio: true, video: true });
    // A picture comes with it, wanted or not.
    for (const track of system.getVideoTracks()) {
      track.stop();
      system.removeTrack(track);
    }
    if (system.getAudioTracks().length > 0) return system;
    console.warn('[Recording] The system gave no sound');
    onProblem(
      'No system audio captured. Make sure to select a screen (not a window) and check "Share audio" if prompted.',
    );
  } catch (error) {
    console.warn('[Recording] The system’s sound could not be captured:', error);
    const reason = whyRefused(String(error));
    if (reason) onProblem(reason);
  }
  return null;
}

function whyRefused(reason: string): string | null {
  if (/Permission|denied|not allowed/.test(reason)) {
    return 'Screen Recording permission required. Go to System Settings → Privacy & Security → Screen Recording and enable this app, then try again.';
  }
  if (/cancel|abort|NotAllowedError/.test(reason)) return null;
  return 'Could not capture system audio. Recording with microphone only.';
}

async function captureMicrophone(): Promise<MediaStream | null> {
  const audio = {
    echoCancellation: true,
    noiseSuppression: true,
    autoGainControl: false,
    sampleRate: SAMPLE_RATE,
  };
  return navigator.mediaDevices.getUserMedia({ audio }).catch((error) => {
    console.warn('[Recording] Microphone capture not available:', error);
    return null;
  });
}

function record(
  system: MediaStream | null,
  microphone: MediaStream | null,
  releaseStreams: () => void,
  { onPiece, onError }: Options,
) {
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
  if (system) feed(context.createMediaStreamSource(system), 'sys');
  if (microphone) {
    const quieter = new GainNode(context, { gain: MICROPHONE_GAIN });
    feed(context.createMediaStreamSource(microphone).connect(quieter), 'mic');
  }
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
      releaseStreams();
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
