import { useLayoutEffect, useRef } from 'react';
import { EventTitle } from './event-title';
import type { CalendarEvent } from './events';
import lines from './hour-lines.module.css';
import {
  formatTime,
  formatTimes,
  getEventsForDay,
  hourLabel,
  hoursBetween,
  isEventNow,
  isEventPast,
  isSameDay,
  minuteOfDay,
} from './times';
import {
  DAY_LABELS,
  END_HOUR,
  eventPosition,
  HOUR_HEIGHT,
  minuteTop,
  START_HOUR,
  TOTAL_HOURS,
} from './week';
import styles from './week-grid.module.css';

/** Lower blocks have room for the title alone. */
const TWO_LINES = 32;

interface Props {
  days: Date[];
  events: readonly CalendarEvent[];
  now: Date;
  isThisWeek: boolean;
  selectedId: string | undefined;
  onSelect: (id: string) => void;
}

/** Some days of a week side by side, hour by hour. */
export function WeekGrid({ days, events, now, isThisWeek, selectedId, onSelect }: Props) {
  const minute = minuteOfDay(now);
  const isNowShown = isThisWeek && minute >= START_HOUR * 60 && minute <= END_HOUR * 60;
  const box = useRef<HTMLDivElement>(null);
  const beginning = useRef(minuteTop(minute) - 60);
  useLayoutEffect(() => void box.current?.scrollTo(0, beginning.current), []);

  return (
    <div className={styles.week}>
      <div className={styles.days}>
        {days.map((day) => (
          <DayHead key={day.getTime()} day={day} now={now} />
        ))}
      </div>
      <div ref={box} className={styles.box}>
        <div className={styles.grid} style={{ height: TOTAL_HOURS * HOUR_HEIGHT }}>
          {hoursBetween(START_HOUR, END_HOUR - 1).map((hour) => (
            <div key={hour} className={lines.hour} style={{ top: minuteTop(hour * 60) }}>
              <span>{hourLabel(hour)}</span>
            </div>
          ))}
          {days.map((day) => (
            <div
              key={day.getTime()}
              className={styles.column}
              data-today={isSameDay(day, now) || undefined}
            >
              {getEventsForDay(events, day)
                .filter(({ all_day }) => !all_day)
                .map((event) => (
                  <Block
                    key={event.id}
                    event={event}
                    now={now}
                    isSelected={event.id === selectedId}
                    onSelect={onSelect}
                  />
                ))}
            </div>
          ))}
          {isNowShown && <div className={lines.now} style={{ top: minuteTop(minute) }} />}
        </div>
      </div>
    </div>
  );
}

function DayHead({ day, now }: { day: Date; now: Date }) {
  return (
    <div className={styles.day} aria-current={isSameDay(day, now) ? 'date' : undefined}>
      {DAY_LABELS[(day.getDay() + 6) % 7]}
      <span>{day.getDate()}</span>
    </div>
  );
}

interface BlockProps {
  event: CalendarEvent;
  now: Date;
  isSelected: boolean;
  onSelect: (id: string) => void;
}

function Block({ event, now, isSelected, onSelect }: BlockProps) {
  const position = eventPosition(event);
  return (
    <button
      type="button"
      className={styles.block}
      style={position}
      aria-pressed={isSelected}
      aria-label={`${event.title || 'Untitled'}, ${formatTimes(event)}`}
      data-when={isEventPast(event, now) ? 'past' : isEventNow(event, now) ? 'now' : undefined}
      onClick={() => onSelect(event.id)}
    >
      <strong>
        <EventTitle event={event} />
      </strong>
      {position.height >= TWO_LINES && <small>{formatTime(event.start_time)}</small>}
    </button>
  );
}
