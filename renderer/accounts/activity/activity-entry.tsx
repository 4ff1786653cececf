/*
 * Renders one activity of the timeline as a button that unfolds its details. Whether it is open is
 * decided by the parent through isOpen and onToggle. The details read activity_data, whose values
 * may have any shape, so they pass through textOf and namesOf, and Detail drops the rows that come
 * out empty.
 */
import { ChevronDown } from 'lucide-react';
import { type ReactNode, useId } from 'react';
import { timeAgo } from '../../app/relative-time';
import { useUI } from '../../app/ui-state';
import { Button } from '../../ui';
import type { Activity } from '../data/records';
import { activityKind, find, SOURCE_LABELS } from '../data/vocabulary';
import {
  capitalizeWords,
  formatFullTimestamp,
  getDescription,
  getExtraDataEntries,
} from '../data/words';
import styles from './activity-tab.module.css';

interface Props {
  activity: Activity;
  isOpen: boolean;
  onToggle: () => void;
}

export function ActivityEntry({ activity, isOpen, onToggle }: Props) {
  const { icon: Icon, tone } = activityKind(activity.activity_type);
  // Names the details for aria-controls, which is set just while they are open, as otherwise no
  // element has that id.
  const detailsId = useId();
  return (
    <li>
      <span className={styles.mark} data-tone={tone}>
        <Icon size={14} aria-hidden />
      </span>
      <div className={styles.entry}>
        <button
          type="button"
          aria-expanded={isOpen}
          aria-controls={isOpen ? detailsId : undefined}
          onClick={onToggle}
        >
          <span>
            {getDescription(activity)}
            <small>{timeAgo(activity.occurred_at)}</small>
          </span>
          <ChevronDown aria-hidden />
        </button>
        {isOpen && <Details id={detailsId} activity={activity} />}
      </div>
    </li>
  );
}

function Details({ id, activity }: { id: string; activity: Activity }) {
  const { openMeeting } = useUI();
  const { activity_type, activity_data, occurred_at, source_type } = activity;
  const { notes, subject, participants, meeting_id } = activity_data;
  // The type alone doesn't bring up the meeting button; a meeting_id that is a non-empty string is
  // needed too.
  const isMeeting = ['meeting_completed', 'meeting_scheduled'].includes(activity_type);
  // What is logged by hand tells about a message, the rest is one.
  const isMessage = source_type !== 'manual' && /^(email|linkedin_message)_/.test(activity_type);
  // With the type email_sent, the notes are labelled Message, but Notes if source_type is manual.
  // A source without a label of its own is shown by its raw name.
  return (
    <div id={id} className={styles.details}>
      <dl>
        <Detail label={isMessage ? 'Message' : 'Notes'}>{textOf(notes)}</Detail>
        <Detail label="Subject">{textOf(subject)}</Detail>
        <Detail label="With">{namesOf(participants)}</Detail>
        <Detail label="When">{formatFullTimestamp(occurred_at)}</Detail>
        <Detail label="Source">{find(SOURCE_LABELS, source_type) ?? source_type}</Detail>
        {getExtraDataEntries(activity_data).map(({ key, value }) => (
          <Detail key={key} label={capitalizeWords(key)}>
            {value}
          </Detail>
        ))}
      </dl>
      {isMeeting && textOf(meeting_id) && (
        <Button
          variant="link"
          className={styles.meeting}
          onClick={() => openMeeting(textOf(meeting_id))}
        >
          View meeting →
        </Button>
      )}
    </div>
  );
}

function Detail({ label, children }: { label: string; children: ReactNode }) {
  // Takes the label away along with a missing value, so callers can pass an empty string instead
  // of checking first.
  if (!children) return null;
  return (
    <div>
      <dt>{label}: </dt>
      <dd>{children}</dd>
    </div>
  );
}

/**
 * Keeps objects and numbers out of the page, where React would throw on a plain object as a child.
 */
const textOf = (value: unknown) => (typeof value === 'string' ? value : '');

/**
 * Prefers the name, then the entity_id, and skips entries with neither: [{ name: 'Ann' }, {
 * entity_id: 'e7' }, {}, null] gives "Ann, e7".
 */
function namesOf(participants: unknown): string {
  if (!Array.isArray(participants)) return '';
  return participants
    .map((one) => String(one?.name ?? one?.entity_id ?? ''))
    .filter(Boolean)
    .join(', ');
}
