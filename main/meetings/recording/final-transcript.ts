import { basename } from 'node:path';
import type { RecordingTrack, TranscriptionResult } from '../../../bridge/meetings';
import { getApiClient } from '../../backend/api-client';
import type { LiveTranscript } from './live-transcript';
import { hasWords, mergeTracks, segmentsOf } from './merge-tracks';
import { transcribeAudio } from './speech-to-text';

/**
 * The transcript of a recording that is over: what was written down while it went on, else what its
 * tracks hold, else what the mixed recording holds, in which nobody knows who speaks.
 */
export async function transcribeRecording(
  paths: string[],
  live?: LiveTranscript,
): Promise<TranscriptionResult> {
  // Writing it down can take minutes, in which another user may sign in.
  const backend = getApiClient();
  const texts = await live?.texts();
  if (texts) return answer(await mergeTracks(texts, backend));

  const [mic, sys] = await Promise.all([trackText(paths, 'mic'), trackText(paths, 'sys')]);
  const isWhole = (mic ?? sys) !== undefined && mic !== null && sys !== null;
  const segments = await mergeTracks({ mic: mic ?? '', sys: sys ?? '' }, backend);
  if (isWhole && segments.length > 0) return answer(segments);

  const mixed = await textOf(paths.filter((path) => /^chunk-\d+\.webm$/i.test(basename(path))));
  return answer(mixed && hasWords(mixed) ? segmentsOf(mixed, 'Speaker') : segments);
}

const answer = (segments: TranscriptionResult['segments'] = []): TranscriptionResult =>
  segments.length > 0 ? { success: true, segments } : { success: false, transcript: '' };

function trackText(paths: string[], track: RecordingTrack) {
  const names = [`track-${track}-cumulative.webm`, `track-${track}.webm`];
  const file = paths.find((path) => names.includes(basename(path).toLowerCase()));
  return textOf(file ? [file] : []);
}

/** Nothing without files; null when they can't be transcribed. */
async function textOf([first, ...others]: string[]): Promise<string | undefined | null> {
  if (!first) return undefined;
  try {
    return (await transcribeAudio([first, ...others])).text;
  } catch (error) {
    console.error(`[Transcribe] Failed for ${first}:`, error);
    return null;
  }
}
