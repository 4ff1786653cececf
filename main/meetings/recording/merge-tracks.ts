import type { TranscriptSegment } from '../../../bridge/meetings';
import { getApiClient, type TindralApiClient } from '../../backend/api-client';
import type { TrackTexts } from './live-transcript';

interface TimedSegment extends TranscriptSegment {
  /** Since the recording's beginning. */
  seconds: number;
}

const SILENCE = '[BLANK_AUDIO]';
/** How alike two texts are when the microphone has heard the loudspeaker. */
const DEDUP_THRESHOLD = 0.6;
const DEDUP_WINDOW_S = 10;
const BACKEND_LIMIT_MS = 60_000;

/**
 * One transcript of what the user and the others said. The microphone hears the others too, from the
 * loudspeaker: their words are left out of the user's.
 */
export async function mergeTracks(
  { mic, sys }: TrackTexts,
  backend = getApiClient(),
): Promise<TranscriptSegment[]> {
  if (!hasWords(sys)) return segmentsOf(mic, 'You');
  if (!hasWords(mic)) return segmentsOf(sys, 'Speaker');
  return (await mergedByBackend(mic, sys, backend)) ?? mergedHere(mic, sys);
}

async function mergedByBackend(
  mic: string,
  sys: string,
  backend: TindralApiClient | null,
): Promise<TranscriptSegment[] | undefined> {
  if (!backend) return undefined;
  try {
    const { segments } = await backend.request<{ segments?: TranscriptSegment[] }>(
      'POST',
      '/meetings/deduplicate',
      { mic_transcript: mic, sys_transcript: sys },
      BACKEND_LIMIT_MS,
    );
    return segments?.length ? segments : undefined;
  } catch (error) {
    console.warn('[Transcribe] AI dedup failed, falling back to local merge:', error);
    return undefined;
  }
}

function mergedHere(mic: string, sys: string): TranscriptSegment[] {
  const all = [...parseTimestampedLines(mic, 'You'), ...parseTimestampedLines(sys, 'Speaker')];
  return deduplicateBleed(all.sort((a, b) => a.seconds - b.seconds)).map(plain);
}

/** Timed lines as segments of one speaker; what stands below a timed line belongs to it. */
export function parseTimestampedLines(text: string, speaker: string): TimedSegment[] {
  const segments: TimedSegment[] = [];
  for (const line of text.split('\n')) {
    const [, minutes, seconds, words] = /^\[(\d{2,}):(\d\d)\]\s*(.+)/.exec(line) ?? [];
    const open = segments.at(-1);
    if (words) {
      segments.push({
        speaker,
        timestamp: `${minutes}:${seconds}`,
        seconds: Number(minutes) * 60 + Number(seconds),
        text: words.trim(),
      });
    } else if (open && line.trim()) {
      open.text += ` ${line.trim()}`;
    }
  }
  return segments.filter(({ text }) => text !== SILENCE);
}

/** The segments of one speaker, for the screen. Text without any time is one segment. */
export function segmentsOf(text: string, speaker: string): TranscriptSegment[] {
  const timed = parseTimestampedLines(text, speaker).map(plain);
  if (timed.length > 0 || !hasWords(text)) return timed;
  return [{ speaker, timestamp: '00:00', text: text.trim() }];
}

/** Whether anything is left of a transcript without its times and silences. */
export function hasWords(text: string): boolean {
  return (
    text
      .replaceAll(SILENCE, '')
      .replace(/\[\d{2,}:\d\d\]/g, '')
      .trim() !== ''
  );
}

const plain = ({ speaker, timestamp, text }: TranscriptSegment): TranscriptSegment => ({
  speaker,
  timestamp,
  text,
});

export function deduplicateBleed<Segment extends TimedSegment>(segments: Segment[]): Segment[] {
  const others = segments.filter(({ speaker }) => speaker === 'Speaker');
  return segments.filter(
    ({ speaker, seconds, text }) =>
      speaker !== 'You' ||
      !others.some(
        (other) =>
          Math.abs(other.seconds - seconds) <= DEDUP_WINDOW_S &&
          textSimilarity(other.text, text) >= DEDUP_THRESHOLD,
      ),
  );
}

/** How many of the words of two texts are in both, from 0 to 1. */
export function textSimilarity(a: string, b: string): number {
  const [these, those] = [wordsOf(a), wordsOf(b)];
  if (these.size === 0 || those.size === 0) return 0;
  const shared = [...these].filter((word) => those.has(word)).length;
  return shared / (these.size + those.size - shared);
}

const wordsOf = (text: string) =>
  new Set(
    text
      .toLowerCase()
      .replace(/[^a-z0-9_\s]/g, '')
      .split(/\s+/)
      .filter(Boolean),
  );
