/*
 * Draws the days it is given as columns over a shared scale of hours, where minuteTop turns
 * minutes into pixels for the hour lines, the blocks and the line of the current time alike. The
 * timed events of each day get their height from eventPosition and their share of the width from
 * sideBySide. The grid scrolls to a fitting day and hour only when it is mounted, so a parent that
 * wants it to begin again has to give it another key. Which event is selected is the parent's to
 * keep.
 */
import { type CSSProperties, useEffectEvent, useLayoutEffect, useRef } from 'react';
import { sideBySide } from './day-grid';
import { EventBlock, TWO_LINES } from './event-block';
import type { CalendarEvent } from './events';
import lines from './hour-lines.module.css';
import {
  formatTime,
  getEventsForDay,
  hourLabel,
  hoursBetween,
  isSameDay,
  minuteOfDay,
} from './times';
import {
  DAY_LABELS,
  END_HOUR,
  eventPosition,
  firstVisibleDay,
  HOUR_HEIGHT,
  minuteTop,
  START_HOUR,
  TOTAL_HOURS,
} from './week';
import styles from './week-grid.module.css';

/** In pixels, as in the style. */
const HOURS_WIDTH = 36;

interface Props {
  /** From Monday to Sunday. */
  days: Date[];
  /** How many of them are in sight at once. */
  cols: number;
  /**
   * May reach beyond the week, as each column picks out those of its own day.
   */
  events: readonly CalendarEvent[];
  now: Date;
  isThisWeek: boolean;
  selectedId: string | undefined;
  onSelect: (id: string) => void;
}

/** The days of a week side by side, hour by hour. */
export function WeekGrid({ days, cols, events, now, isThisWeek, selectedId, onSelect }: Props) {
  const minute = minuteOfDay(now);
  // Outside of these hours minuteTop would hold the line at an edge of the grid, as if it were
  // 7:00 or 22:00, so it is left out.
  const isNowShown = isThisWeek && minute >= START_HOUR * 60 && minute <= END_HOUR * 60;
  const box = useRef<HTMLDivElement>(null);
  const begin = useEffectEvent(() => {
    // The columns stand in the order of days, so the index fits both. With three in sight and
    // today a Thursday, index 3, the first is 2, Wednesday; on a Sunday it is 4, Friday, so that
    // the row stays full. In a week without today it is Monday.
    const first = box.current?.querySelectorAll(`.${styles.column}`)[
      firstVisibleDay(days, cols, now)
    ] as HTMLElement;
    // Leaves the width of the hours free at the left, and 60 pixels above the current time: at
    // 10:00 that is 144 - 60 = 84. Early in the day the result is negative, which the browser
    // takes as 0.
    box.current?.scrollTo(first.offsetLeft - HOURS_WIDTH, minuteTop(minute) - 60);
  });
  // Once per mount and before the first paint. If it ran with each new time, it would undo the
  // user's own scrolling every minute.
  useLayoutEffect(() => begin(), []);

  return (
    <div ref={box} className={styles.box} style={{ '--cols': cols } as CSSProperties}>
      <div className={styles.week}>
        <div className={styles.days}>
          {days.map((day) => (
            <DayHead key={day.getTime()} day={day} now={now} />
          ))}
        </div>
        <div className={styles.grid} style={{ height: TOTAL_HOURS * HOUR_HEIGHT }}>
          <div className={styles.hours}>
            {hoursBetween(START_HOUR, END_HOUR - 1).map((hour) => (
              <span key={hour} className={styles.name} style={{ height: HOUR_HEIGHT }}>
                {hourLabel(hour)}
              </span>
            ))}
          </div>
          {hoursBetween(START_HOUR, END_HOUR - 1).map((hour) => (
            <div key={hour} className={lines.hour} style={{ top: minuteTop(hour * 60) }} />
          ))}
          {days.map((day) => (
            <div
              key={day.getTime()}
              className={styles.column}
              data-today={isSameDay(day, now) || undefined}
            >
              {blocksOf(getEventsForDay(events, day)).map(
                ({ event, top, height, col, totalCols }) => (
                  <EventBlock
                    key={event.id}
                    event={event}
                    now={now}
                    isSelected={event.id === selectedId}
                    onSelect={onSelect}
                    className={styles.block}
                    style={{
                      top,
                      height,
                      left: `calc(100% / ${totalCols} * ${col} + 2px)`,
                      width: `calc(100% / ${totalCols} - 4px)`,
                    }}
                  >
                    {height >= TWO_LINES && <small>{formatTime(event.start_time)}</small>}
                  </EventBlock>
                ),
              )}
            </div>
          ))}
          {isNowShown && <div className={lines.now} style={{ top: minuteTop(minute) }} />}
        </div>
      </div>
    </div>
  );
}

/**
 * All-day events have no place on the scale of hours and are dropped before the rest are laid out,
 * so they take no width from the others.
 */
const blocksOf = (events: CalendarEvent[]) =>
  sideBySide(
    events.filter(({ all_day }) => !all_day).map((event) => ({ event, ...eventPosition(event) })),
  );

/**
 * Sunday is 0 for getDay but last among the labels: (0 + 6) % 7 is 6, while Monday gives 0.
 */
function DayHead({ day, now }: { day: Date; now: Date }) {
  return (
    <div className={styles.day} aria-current={isSameDay(day, now) ? 'date' : undefined}>
      {DAY_LABELS[(day.getDay() + 6) % 7]}
      <span>{day.getDate()}</span>
    </div>
  );
}
