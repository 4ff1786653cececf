import type { TranscriptSegment } from '../../../bridge/meetings';

/** What one speaker said without being interrupted. */
export interface SpeakerBlock {
  speaker: string;
  startTimestamp: string;
  paragraphs: string[];
}

/** How long after the last shown time a block shows its own. */
const SECONDS_BETWEEN_TIMES = 30;

export function buildSpeakerBlocks(segments: readonly TranscriptSegment[] = []): SpeakerBlock[] {
  const blocks: SpeakerBlock[] = [];
  for (const { speaker, timestamp, text } of segments) {
    const last = blocks.at(-1);
    if (last?.speaker === speaker) last.paragraphs.push(text);
    else blocks.push({ speaker, startTimestamp: timestamp, paragraphs: [text] });
  }
  return blocks;
}

/** The blocks before which the time is shown. */
export function blocksWithTime(blocks: readonly SpeakerBlock[]): Set<SpeakerBlock> {
  const shown = new Set<SpeakerBlock>();
  let last = Number.NEGATIVE_INFINITY;
  for (const block of blocks) {
    const start = tsToSeconds(block.startTimestamp);
    if (start - last < SECONDS_BETWEEN_TIMES) continue;
    shown.add(block);
    last = start;
  }
  return shown;
}

/** Of "04:07", and of "1:04:07" as well. What is no time counts as the beginning. */
export function tsToSeconds(timestamp: string): number {
  const parts = timestamp.split(':').map(Number);
  return parts.reduce((seconds, part) => seconds * 60 + part, 0) || 0;
}
