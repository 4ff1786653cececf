/*
 * Turns what was said in a meeting, and its AI notes, into text for the clipboard, with a blank
 * line between the parts.
 */
import type { TranscriptSegment } from '../../../bridge/meetings';
import type { AiNotes } from '../data/records';

/**
 * No segments give an empty string, for which the meeting view shows no copy button.
 */
export function formatTranscriptForCopy(segments: readonly TranscriptSegment[]): string {
  return segments
    .map(({ speaker, timestamp, text }) => `${speaker} [${timestamp}]: ${text}`)
    .join('\n\n');
}

/** As Markdown. */
export function formatAiForCopy(title: string, { overview, sections }: AiNotes): string {
  // An empty overview is left out and makes no gap. A section "Next" with the item "Call" becomes
  // "## Next" with "- Call" on the line below.
  const parts = [
    `# ${title}`,
    ...(overview ? [overview] : []),
    ...sections.map((section) =>
      [`## ${section.title}`, ...section.items.map((item) => `- ${item}`)].join('\n'),
    ),
  ];
  return parts.join('\n\n').trim();
}
