/*
 * Shows the details of one event inside EventPanel and leaves out whatever the event lacks: times
 * for one that lasts all day, a place, attendees, or the button to join where there is no meeting
 * link. It keeps no state; closing and joining are handed to the parent.
 */
import { Video } from 'lucide-react';
import { Button } from '../../ui';
import { EventPanel } from './event-panel';
import { attendeeName, type CalendarEvent } from './events';
import { durationMinutes, formatTimes } from './times';
import styles from './week-event-panel.module.css';

/**
 * Further attendees are only counted: of seven, five are named and a last entry reads +2.
 */
const MOST_NAMES = 5;

interface Props {
  event: CalendarEvent;
  onClose: () => void;
  onJoinAndRecord: (event: CalendarEvent) => void;
}

/** What is known of the event that is selected in the week's grid. */
export function WeekEventPanel({ event, onClose, onJoinAndRecord }: Props) {
  const { start_time, end_time, all_day, location, attendees, meet_link } = event;
  return (
    <EventPanel event={event} className={styles.panel} onClose={onClose}>
      {!all_day && (
        <p>
          {formatTimes(event)} ({durationMinutes(start_time, end_time)}m)
        </p>
      )}
      {location && <p>{location}</p>}
      {attendees.length > 0 && (
        <ul className={styles.names} aria-label="Attendees">
          {attendees.slice(0, MOST_NAMES).map((attendee) => (
            <li key={attendee.email}>{attendeeName(attendee)}</li>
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
    </EventPanel>
  );
}
