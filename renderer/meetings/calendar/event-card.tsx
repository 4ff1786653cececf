/*
 * Shows an event as a summary button that unfolds its details beneath it. The card keeps no open
 * state of its own: the parent passes it in and is told of each click. The details are mounted
 * only while open, so their text is prepared only when somebody looks.
 */
import { ChevronDown, Circle } from 'lucide-react';
import { useId } from 'react';
import { isSafeMeetLink } from '../../../bridge/shared/meet-links';
import { Badge, Button } from '../../ui';
import styles from './event-card.module.css';
import { EventTitle } from './event-title';
import type { CalendarEvent } from './events';
import { durationMinutes, formatTime, isEventNow, isEventPast, stripHtml } from './times';

interface Props {
  event: CalendarEvent;
  /**
   * Passed in, not read from the clock, so that past and current are judged by the same moment.
   */
  now: Date;
  isExpanded: boolean;
  onToggle: () => void;
  onJoinAndRecord?: (event: CalendarEvent) => void;
}

/** An event on one line, with all about it below when it is expanded. */
export function EventCard({ event, now, isExpanded, onToggle, onJoinAndRecord }: Props) {
  const { start_time, end_time, all_day, attendees, meet_link, account_email } = event;
  // Used for the badge and for the card's state; being past is tested first there, and an event
  // still to come gets no state at all.
  const isNow = isEventNow(event, now);
  // Links the button to the details, and is unique to each card on the page. The button refers to
  // it only while expanded, since the element doesn't exist otherwise.
  const detailsId = useId();
  // The attendee count is compared with 0 because a bare 0 would be rendered as text. The mention
  // of a video call belongs to that line, so it appears only with attendees. All-day events show
  // neither clock times nor a length in minutes.
  return (
    <article
      className={styles.card}
      data-when={isEventPast(event, now) ? 'past' : isNow ? 'now' : undefined}
      data-open={isExpanded || undefined}
    >
      <button
        type="button"
        className={styles.summary}
        aria-expanded={isExpanded}
        aria-controls={isExpanded ? detailsId : undefined}
        onClick={onToggle}
      >
        <span className={styles.time}>
          {all_day ? (
            'All day'
          ) : (
            <>
              <b>{formatTime(start_time)}</b>
              {formatTime(end_time)}
            </>
          )}
        </span>
        <span className={styles.words}>
          <strong>
            <span>
              <EventTitle event={event} empty="Untitled event" />
            </span>
            {isNow && <Badge tone="accent">Now</Badge>}
          </strong>
          {attendees.length > 0 && (
            <small>
              {attendees.length} attendee{attendees.length !== 1 && 's'}
              {meet_link && ' · Video call'}
            </small>
          )}
          {account_email && <small>{account_email}</small>}
        </span>
        {!all_day && (
          <span className={styles.minutes}>{durationMinutes(start_time, end_time)}m</span>
        )}
        <ChevronDown aria-hidden />
      </button>
      {isExpanded && (
        <EventDetails id={detailsId} event={event} onJoinAndRecord={onJoinAndRecord} />
      )}
    </article>
  );
}

function EventDetails({
  id,
  event,
  onJoinAndRecord,
}: Pick<Props, 'event' | 'onJoinAndRecord'> & { id: string }) {
  // The join button depends on isSafeMeetLink accepting the link, not merely on there being one.
  // An attendee with both name and email shows the email in brackets; with only one of them, that
  // one stands alone.
  const { location, meet_link, attendees } = event;
  // Stripped before the check below, so the paragraph is left out when no text remains. The result
  // is rendered as plain text, never as markup.
  const description = stripHtml(event.description);
  return (
    <div id={id} className={styles.details}>
      {location && (
        <p>
          <span data-emoji>📍</span> {location}
        </p>
      )}
      {isSafeMeetLink(meet_link) && (
        <Button size="sm" variant="primary" onClick={() => onJoinAndRecord?.(event)}>
          <Circle size={10} fill="currentColor" aria-hidden />
          Join & Record
        </Button>
      )}
      {attendees.length > 0 && (
        <>
          <h4>Attendees</h4>
          <ul>
            {attendees.map(({ name, email }) => (
              <li key={email || name}>{name && email ? `${name} (${email})` : name || email}</li>
            ))}
          </ul>
        </>
      )}
      {description && <p className={styles.description}>{description}</p>}
    </div>
  );
}
