/*
 * Shows a single day: a row of whole-day events, a grid, and a panel with the details of the
 * selected event. Its state is an offset from today and a selected id; the day, its events and the
 * selected event are derived from these at each render. The row and the grid select through the
 * same function, so at most one event is open. The initial props are read at mount only, which is
 * why the parent changes the key to move the view elsewhere.
 */
import { addDays, differenceInCalendarDays, parseISO } from 'date-fns';
import { CalendarDays } from 'lucide-react';
import { useState } from 'react';
import { EmptyState } from '../../ui';
import { DayGrid } from './day-grid-view';
import block from './event-block.module.css';
import { EventDetailCard } from './event-detail-card';
import { EventPanel } from './event-panel';
import { EventTitle } from './event-title';
import type { CalendarEvent } from './events';
import { Stepper } from './stepper';
import { getEventsForDay, stripHtml } from './times';
import styles from './today-view.module.css';

interface Props {
  events: readonly CalendarEvent[];
  now: Date;
  /** The event to begin with, and its day, such as "2025-03-07". */
  initialExpandedId?: string;
  /**
   * Without it the view begins at today.
   */
  initialDateStr?: string;
  onJoinAndRecord: (event: CalendarEvent) => void;
}

/** One day of the calendar. Give it another key to begin on another day. */
export function CalendarTodayView({
  events,
  now,
  initialExpandedId,
  initialDateStr,
  onJoinAndRecord,
}: Props) {
  // With now on 5 March and "2025-03-07" this gives 2. parseISO reads a bare date as local
  // midnight; new Date would take it as UTC, which is the day before in zones west of it.
  const [dayOffset, setDayOffset] = useState(() =>
    initialDateStr ? differenceInCalendarDays(parseISO(initialDateStr), now) : 0,
  );
  const [selectedId, setSelectedId] = useState(initialExpandedId);
  // Follows now, so at offset 0 the view passes to the new day after midnight. It keeps the time
  // of day of now, and only its date matters below.
  const day = addDays(now, dayOffset);
  const isToday = dayOffset === 0;
  // Holds the events that begin on this day; one that began the evening before is not among them.
  const dayEvents = getEventsForDay(events, day);
  const wholeDay = dayEvents.filter(({ all_day }) => all_day);
  // Looked for among this day's events only, so an id that isn't there simply shows no panel.
  const selected = dayEvents.find(({ id }) => id === selectedId);
  // Selecting the event that is already open closes it.
  const select = (id: string) => setSelectedId(id === selectedId ? undefined : id);

  return (
    <div className={styles.view}>
      <Stepper
        unit="day"
        title={
          isToday
            ? 'Today'
            : day.toLocaleDateString(undefined, {
                weekday: 'short',
                day: 'numeric',
                month: 'short',
              })
        }
        from={day}
        to={day}
        now={now}
        offset={dayOffset}
        onChange={(offset) => {
          setDayOffset(offset);
          // Otherwise the old id would stay behind, and stepping back to its day would open the
          // panel again.
          setSelectedId(undefined);
        }}
      />
      {wholeDay.length > 0 && (
        <ul className={styles.wholeDay} aria-label="All day">
          {wholeDay.map((event) => (
            <li key={event.id}>
              <button
                type="button"
                className={block.event}
                aria-pressed={event.id === selectedId}
                onClick={() => select(event.id)}
              >
                <EventTitle event={event} empty="All day event" />
              </button>
            </li>
          ))}
        </ul>
      )}
      {dayEvents.length === 0 ? (
        <EmptyState
          icon={CalendarDays}
          title="No events"
          text={
            isToday
              ? 'Your day is clear'
              : day.toLocaleDateString(undefined, {
                  weekday: 'long',
                  month: 'short',
                  day: 'numeric',
                })
          }
        />
      ) : (
        <DayGrid
          // Each day begins where something happens.
          key={dayOffset}
          events={dayEvents}
          now={isToday ? now : undefined}
          selectedId={selectedId}
          onSelect={select}
        />
      )}
      {selected && (
        <EventPanel
          key={selected.id}
          event={selected}
          className={styles.details}
          onClose={() => setSelectedId(undefined)}
        >
          <EventDetailCard event={selected} onJoinAndRecord={onJoinAndRecord} />
          <Description html={selected.description} />
        </EventPanel>
      )}
    </div>
  );
}

/**
 * Shows the description as plain text with its line ends, not as markup. One that holds only tags
 * or blanks gives an empty string, and then no paragraph is drawn.
 */
function Description({ html }: { html: string }) {
  const text = stripHtml(html);
  return text && <p className={styles.description}>{text}</p>;
}
