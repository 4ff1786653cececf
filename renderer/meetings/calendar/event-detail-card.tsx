/*
 * Shows when and where one calendar event is and who is invited, with a button that hands the
 * event to the caller. The card derives everything from its props and holds no state. The chips
 * for the attendees keep their own expanded flag and the state of the last copy. The card makes
 * the attendees unique by address before passing them down, because the chips use that address
 * both as React key and to tell which one was copied.
 */
import { Circle, Clock, MapPin, Video } from 'lucide-react';
import { useState } from 'react';
import { isSafeMeetLink } from '../../../bridge/shared/meet-links';
import { useCopy } from '../../app/use-copy';
import { Button, Tooltip } from '../../ui';
import styles from './event-detail-card.module.css';
import { attendeeName, type CalendarEvent } from './events';
import { durationMinutes, formatTimes, stripHtml } from './times';

interface Props {
  event: CalendarEvent;
  /**
   * Without it the button is still drawn, and a press does nothing.
   */
  onJoinAndRecord?: (event: CalendarEvent) => void;
  /** Smaller, and with fewer attendees at first. */
  compact?: boolean;
}

/** When, where and with whom an event is, and the button that records it. */
export function EventDetailCard({ event, onJoinAndRecord, compact = false }: Props) {
  const { start_time, end_time, all_day, location, attendees } = event;
  // An event has no field for recurrence, so the word is looked for in its description, whole and
  // in either case: "Recurring weekly" counts, "nonrecurring" doesn't. Markup is stripped first,
  // so a word within a tag doesn't count.
  const isRecurring = /\brecurring\b/i.test(stripHtml(event.description));
  return (
    <div className={styles.card} data-compact={compact || undefined}>
      <div className={styles.top}>
        {!all_day && (
          <p className={styles.line}>
            <Clock aria-hidden />
            {formatTimes(event)}
            <span className={styles.minutes}>{durationMinutes(start_time, end_time)}m</span>
            {isRecurring && ' · Recurring'}
          </p>
        )}
        <Button size="sm" variant="primary" onClick={() => onJoinAndRecord?.(event)}>
          {isSafeMeetLink(event.meet_link) ? (
            <>
              <Video size={14} aria-hidden />
              Join & Record
            </>
          ) : (
            <>
              <Circle size={10} fill="currentColor" aria-hidden />
              Record
            </>
          )}
        </Button>
      </div>
      {location && (
        <p className={styles.line}>
          <MapPin aria-hidden />
          <span className={styles.place}>{location}</span>
        </p>
      )}
      {attendees.length > 0 && (
        <Attendees
          attendees={[...new Map(attendees.map((one) => [one.email || one.name, one])).values()]}
          atFirst={compact ? 3 : 4}
        />
      )}
    </div>
  );
}

/**
 * Expects attendees that are unique by email, or by name where there is no email. The card's Map
 * sees to that: of two with one address it keeps the later, at the place of the earlier.
 */
function Attendees({ attendees, atFirst }: Pick<CalendarEvent, 'attendees'> & { atFirst: number }) {
  const [isExpanded, setIsExpanded] = useState(false);
  const { copied, copy } = useCopy();
  // With six attendees and atFirst 4, four are shown and the button says "+2 more"; with four or
  // fewer there is no button.
  const shown = isExpanded ? attendees : attendees.slice(0, atFirst);
  return (
    <div className={styles.attendees} data-expanded={isExpanded || undefined}>
      {shown.map((attendee) => {
        // Has to stay the same expression as the one in the card's Map, or two chips could share a
        // key.
        const address = attendee.email || attendee.name;
        const isCopied = copied === address;
        return (
          <Tooltip
            key={address}
            text={isCopied ? `${address} copied to clipboard` : `Click to copy ${address}`}
          >
            <button type="button" aria-label={`Copy ${address}`} onClick={() => copy(address)}>
              {isCopied ? 'Copied!' : attendeeName(attendee)}
            </button>
          </Tooltip>
        );
      })}
      {attendees.length > atFirst && (
        <button
          type="button"
          className={styles.more}
          aria-expanded={isExpanded}
          aria-label={
            isExpanded ? 'Show fewer attendees' : `Show all ${attendees.length} attendees`
          }
          onClick={() => setIsExpanded(!isExpanded)}
        >
          {isExpanded ? 'Show less' : `+${attendees.length - atFirst} more`}
        </button>
      )}
    </div>
  );
}
