/*
 * Lists the days of a week one under another, each with a count and a card for each event that
 * begins on it. Which card is open is decided by the parent through selectedId; a toggle only
 * reports the id.
 */
import { counted } from '../../app/words';
import { EventCard } from './event-card';
import type { CalendarEvent } from './events';
import styles from './list-mode.module.css';
import { getEventsForDay, isSameDay } from './times';
import { DAY_LABELS } from './week';

interface Props {
  /**
   * In the order of DAY_LABELS, since each day takes its label by index.
   */
  weekDays: Date[];
  events: readonly CalendarEvent[];
  now: Date;
  selectedId: string | undefined;
  /**
   * Also called with the id that is already selected; closing the card is then up to the parent.
   */
  onSelect: (id: string) => void;
  onJoinAndRecord: (event: CalendarEvent) => void;
}

/** A week as a list, where there is no room for a grid. */
export function ListMode({ weekDays, events, now, selectedId, onSelect, onJoinAndRecord }: Props) {
  return (
    <ol>
      {weekDays.map((day, index) => {
        // Goes by the start: what runs from Monday 23:00 to Tuesday 01:00 is listed under Monday
        // only.
        const dayEvents = getEventsForDay(events, day);
        const isToday = isSameDay(day, now);
        // The midnight of today is before now as well, so today has to be excluded.
        const isPast = day < now && !isToday;
        return (
          <li key={day.getTime()} className={styles.day} data-past={isPast || undefined}>
            <h3 aria-current={isToday ? 'date' : undefined}>
              {DAY_LABELS[index]}
              <span>{day.getDate()}</span>
              <small>{countOf(dayEvents.length, isPast)}</small>
            </h3>
            {dayEvents.map((event) => (
              <EventCard
                key={event.id}
                event={event}
                now={now}
                isExpanded={event.id === selectedId}
                onToggle={() => onSelect(event.id)}
                onJoinAndRecord={onJoinAndRecord}
              />
            ))}
          </li>
        );
      })}
    </ol>
  );
}

/**
 * A past day without events gets no text, while today and later days say "No events".
 */
function countOf(events: number, isPast: boolean): string {
  if (events === 0) return isPast ? '' : 'No events';
  return counted(events, 'event');
}
