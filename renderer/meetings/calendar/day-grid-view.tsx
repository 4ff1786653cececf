/*
 * Draws one day's timed events on a grid of hours that may have stretches left out. The segments
 * are computed first, and hour lines, event blocks and the line for the current time are all
 * placed by them, so they agree on what a pixel means. Once mounted, the grid scrolls to a hidden
 * marker near the current time or the first event.
 */
import { Fragment, useEffect, useRef } from 'react';
import {
  buildSegments,
  GAP_H,
  gridHeight,
  HOUR_H,
  layoutEvents,
  minuteToPx,
  TIME_W,
} from './day-grid';
import { EventBlock, TWO_LINES } from './event-block';
import type { CalendarEvent } from './events';
import lines from './hour-lines.module.css';
import { formatTime, hourLabel, hoursBetween, minuteOfDay } from './times';
import styles from './today-view.module.css';

interface Props {
  /** Of one day. */
  events: readonly CalendarEvent[];
  /** The time, when that day is today. */
  now: Date | undefined;
  selectedId: string | undefined;
  onSelect: (id: string) => void;
}

/** A day's timed events, hour by hour. */
export function DayGrid({ events, now, selectedId, onSelect }: Props) {
  const segments = buildSegments(events, now?.getHours());
  const blocks = layoutEvents(events, segments);
  // Null on any day but today. It is compared with null further down because 0 is a valid
  // position, the very top.
  const nowTop = now ? minuteToPx(minuteOfDay(now), segments) : null;
  const start = useRef<HTMLDivElement>(null);
  // Runs once only, so that the passing of time doesn't pull the view away from where the user has
  // scrolled.
  useEffect(() => void start.current?.scrollIntoView({ block: 'center' }), []);

  return (
    <div className={styles.grid} style={{ height: gridHeight(segments) + 4 }}>
      {segments.map(({ startHour, endHour, pxOffset }, index) => (
        <Fragment key={startHour}>
          {index > 0 && <div className={styles.gap} style={{ top: pxOffset - GAP_H / 2 }} />}
          {hoursBetween(startHour, endHour).map((hour) => (
            <div
              key={hour}
              className={lines.hour}
              style={{ top: pxOffset + (hour - startHour) * HOUR_H }}
            >
              {hour < endHour && <span>{hourLabel(hour)}</span>}
            </div>
          ))}
        </Fragment>
      ))}
      {blocks.map(({ event, top, height, col, totalCols }) => {
        // With a grid 238 pixels wide and two columns, each gets (238 - 38) / 2 = 100. The second
        // block then starts at 39 + 100 = 139 and is 98 wide, which leaves a small gap between
        // neighbours.
        const column = `(100% - ${TIME_W}px) / ${totalCols}`;
        return (
          <EventBlock
            key={event.id}
            event={event}
            now={now ?? new Date()}
            isSelected={event.id === selectedId}
            onSelect={onSelect}
            className={`${styles.block} ${height < TWO_LINES ? styles.short : ''}`}
            style={{
              top: top + 1,
              height: height - 2,
              left: `calc(${TIME_W + 1}px + ${column} * ${col})`,
              width: `calc(${column} - 2px)`,
            }}
          >
            {height >= TWO_LINES && (
              <small>
                {formatTime(event.start_time)}
                {event.location && ` · ${event.location}`}
              </small>
            )}
          </EventBlock>
        );
      })}
      {nowTop !== null && <div className={lines.now} style={{ top: nowTop }} />}
      <div
        ref={start}
        className={styles.start}
        style={{ top: Math.max(0, nowTop === null ? (blocks[0]?.top ?? 0) - 20 : nowTop - 40) }}
      />
    </div>
  );
}
