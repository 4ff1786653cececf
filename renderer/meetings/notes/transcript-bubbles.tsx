/*
 * Draws a transcript as bubbles, one per uninterrupted turn of a speaker. Segments are first
 * merged into blocks, then the blocks that get a time above them are picked, and both results are
 * kept until the segments change.
 */
import { Mic } from 'lucide-react';
import { Fragment, useMemo } from 'react';
import type { TranscriptSegment } from '../../../bridge/meetings';
import { Avatar, EmptyState } from '../../ui';
import { blocksWithTime, buildSpeakerBlocks } from './transcript';
import styles from './transcript-bubbles.module.css';

/** What was said in a meeting: the user at the right, everybody else at the left. */
export function TranscriptBubbles({ segments }: { segments?: readonly TranscriptSegment[] }) {
  const blocks = useMemo(() => buildSpeakerBlocks(segments), [segments]);
  // The set holds the block objects themselves and has() compares by identity, so it must be made
  // from the very array that is drawn.
  const timed = useMemo(() => blocksWithTime(blocks), [blocks]);
  // Missing segments count as none: buildSpeakerBlocks takes an empty list for undefined.
  if (blocks.length === 0) return <EmptyState icon={Mic} title="No transcript available" />;
  return (
    <div className={styles.transcript}>
      {blocks.map((block, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a transcript only changes as a whole
        <Fragment key={index}>
          {timed.has(block) && <time className={styles.time}>{block.startTimestamp}</time>}
          <div className={styles.block} data-you={block.speaker === 'You' || undefined}>
            <Avatar name={block.speaker.slice(0, 1)} size={26} />
            <div className={styles.words}>
              <small>{block.speaker}</small>
              <div className={styles.bubble}>
                {block.paragraphs.map((paragraph, line) => (
                  // biome-ignore lint/suspicious/noArrayIndexKey: as above
                  <p key={line}>{paragraph}</p>
                ))}
              </div>
            </div>
          </div>
        </Fragment>
      ))}
    </div>
  );
}
