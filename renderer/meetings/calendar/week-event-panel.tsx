import { Video, X } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { Button, IconButton, useEscape, useFocusInside } from '../../ui';
import { EventTitle } from './event-title';
import type { CalendarEvent } from './events';
import { durationMinutes, formatTimes } from './times';
import styles from './week-event-panel.module.css';

const MOST_NAMES = 5;

interface Props {
  event: CalendarEvent;
  onClose: () => void;
  onJoinAndRecord: (event: CalendarEvent) => void;
}

/** What is known of the event that is selected in the week's grid. */
export function WeekEventPanel({ event, onClose, onJoinAndRecord }: Props) {
  const { start_time, end_time, all_day, location, attendees, meet_link } = event;
  const panel = useRef<HTMLElement>(null);
  useEscape(panel, onClose);
  useFocusInside(panel, true);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each event comes into sight
  useEffect(
    () => void panel.current?.scrollIntoView({ block: 'nearest', behavior: 'smooth' }),
    [event.id],
  );

  return (
    <section ref={panel} className={styles.panel} aria-label="Event details">
      <header>
        <h3>
          <EventTitle event={event} />
        </h3>
        <IconButton label="Close event details" onClick={onClose}>
          <X />
        </IconButton>
      </header>
      {!all_day && (
        <p>
          {formatTimes(event)} ({durationMinutes(start_time, end_time)}m)
        </p>
      )}
      {location && <p>{location}</p>}
      {attendees.length > 0 && (
        <ul className={styles.names} aria-label="Attendees">
          {attendees.slice(0, MOST_NAMES).map(({ name, email }) => (
            <li key={email}>{name || email.split('@')[0]}</li>
          ))}
          {attendees.length > MOST_NAMES && <li>+{attendees.length - MOST_NAMES}</li>}
        </ul>
      )}
      {meet_link && (
        <Button size="sm" variant="primary" onClick={() => onJoinAndRecord(event)}>
          <Video size={14} aria-hidden />
          Join & Record
        </Button>
      )}
    </section>
  );
}
