/*
 * Draws a month as a table of weeks and lets one step to other months. Events are grouped once by
 * local date, and each cell looks up its own by the same kind of key, so an event of several days
 * appears in each of them. The month on show is the only state; clicks on an event or on the rest
 * of a day go to the parent, which decides what opens.
 */
import { addMonths, endOfMonth, isSameMonth, startOfMonth } from 'date-fns';
import { useMemo, useState } from 'react';
import { EventTitle } from './event-title';
import type { CalendarEvent } from './events';
import { getMonthGrid, groupEventsByLocalDate } from './month';
import styles from './month-view.module.css';
import { Stepper } from './stepper';
import { formatTime, isSameDay, localDateKey } from './times';
import { DAY_LABELS } from './week';

/**
 * Of five events in a day, two are drawn and the button says "+3 more".
 */
const MOST_EVENTS = 2;

interface Props {
  events: readonly CalendarEvent[];
  now: Date;
  onEventClick: (id: string) => void;
  onDayClick: (day: Date) => void;
}

/** A month, week by week, with the first events of each day. */
export function CalendarMonthView({ events, now, onEventClick, onDayClick }: Props) {
  // Kept as a distance from the current month, not as a date, so 0 is the month of now even after
  // now has moved into the next.
  const [monthOffset, setMonthOffset] = useState(0);
  // Grouping walks through the days of each event, so it is repeated when the events change, but
  // not when now does or another month is chosen.
  const byDate = useMemo(() => groupEventsByLocalDate(events), [events]);
  // The first day of the month, which the stepper takes as its start: on 15 March 2025 an offset
  // of -1 gives 1 February 2025.
  const month = addMonths(startOfMonth(now), monthOffset);

  return (
    <div>
      <Stepper
        unit="month"
        title={month.toLocaleDateString(undefined, { month: 'long', year: 'numeric' })}
        from={month}
        to={endOfMonth(month)}
        now={now}
        offset={monthOffset}
        onChange={setMonthOffset}
      />
      <table className={styles.month}>
        <thead>
          <tr>
            {DAY_LABELS.map((label) => (
              <th key={label} scope="col">
                {label}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {getMonthGrid(month).map((week) => (
            <tr key={localDateKey(week[0]!)}>
              {week.map((day) => (
                <Day
                  key={localDateKey(day)}
                  day={day}
                  isToday={isSameDay(day, now)}
                  isOutside={!isSameMonth(day, month)}
                  events={byDate.get(localDateKey(day)) ?? []}
                  onEventClick={onEventClick}
                  onDayClick={onDayClick}
                />
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}

interface DayProps {
  day: Date;
  isToday: boolean;
  /** Of the month before or after. */
  isOutside: boolean;
  /**
   * All events of the day, not just those drawn, so that the rest can be counted. They keep the
   * order of the events prop, as grouping doesn't sort.
   */
  events: CalendarEvent[];
  onEventClick: (id: string) => void;
  onDayClick: (day: Date) => void;
}

function Day({ day, isToday, isOutside, events, onEventClick, onDayClick }: DayProps) {
  return (
    <td
      className={styles.day}
      aria-current={isToday ? 'date' : undefined}
      data-outside={isOutside || undefined}
    >
      <span className={styles.number}>{day.getDate()}</span>
      {events.slice(0, MOST_EVENTS).map((event) => (
        <button
          key={event.id}
          type="button"
          title={`${event.all_day ? 'All day' : formatTime(event.start_time)} ${event.title}`}
          onClick={() => onEventClick(event.id)}
        >
          <EventTitle event={event} />
        </button>
      ))}
      {events.length > MOST_EVENTS && (
        <button type="button" className={styles.more} onClick={() => onDayClick(day)}>
          +{events.length - MOST_EVENTS} more
        </button>
      )}
    </td>
  );
}
