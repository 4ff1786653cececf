/*
 * Renders a meeting as a row of the list, with a mark chosen from its title: a microphone, a
 * camera or the first letter.
 */
import { Mic, Video } from 'lucide-react';
import { ListRow } from '../../ui';
import { formatTime } from '../calendar/times';
import type { MeetingRecord } from '../data/records';
import styles from './notes-tab.module.css';

/**
 * Stands in for an empty title both here and in the open meeting, so that the two agree.
 */
export const UNTITLED = 'Untitled Meeting';

interface Props {
  meeting: MeetingRecord;
  /** Shown beside the list. */
  isOpen: boolean;
  onClick: () => void;
}

export function MeetingRow({ meeting, isOpen, onClick }: Props) {
  const { title, category, created_at } = meeting;
  return (
    <ListRow
      mark={
        <span className={styles.mark} aria-hidden>
          <Mark title={title || UNTITLED} />
        </span>
      }
      title={title || UNTITLED}
      detail={category}
      time={created_at && formatTime(created_at)}
      isOpen={isOpen}
      onClick={onClick}
    />
  );
}

function Mark({ title }: { title: string }) {
  const type = meetingType(title);
  // Trimmed first, so that "  budget" gives "B" and not a space.
  if (type === 'generic') return title.trim().slice(0, 1).toUpperCase();
  return type === 'recording' ? <Mic /> : <Video />;
}

/**
 * The order counts: "Recording of a Zoom call" is a recording, though the second pattern fits too.
 * The first must stand at the start of the title; the second may be anywhere, as in "Weekly Teams
 * sync".
 */
export function meetingType(title: string): 'recording' | 'video' | 'generic' {
  if (/^recording/i.test(title)) return 'recording';
  return /google meet|zoom|teams/i.test(title) ? 'video' : 'generic';
}
