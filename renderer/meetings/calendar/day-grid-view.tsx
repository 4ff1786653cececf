import { Fragment, useEffect, useRef } from 'react';
import {
  buildSegments,
  type Column,
  GAP_H,
  gridHeight,
  HOUR_H,
  layoutEvents,
  minuteToPx,
  type PositionedEvent,
  TIME_W,
} from './day-grid';
import { EventTitle } from './event-title';
import type { CalendarEvent } from './events';
import lines from './hour-lines.module.css';
import {
  formatTime,
  formatTimes,
  hourLabel,
  hoursBetween,
  isEventNow,
  isEventPast,
  minuteOfDay,
} from './times';
import styles from './today-view.module.css';

/** In lower blocks the time stands beside the title. */
const TWO_LINES = 32;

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
  const nowTop = now ? minuteToPx(minuteOfDay(now), segments) : null;
  const start = useRef<HTMLDivElement>(null);
  useEffect(() => void start.current?.scrollIntoView({ block: 'center' }), []);

  return (
    <div className={styles.grid} style={{ height: gridHeight(segments) + 4 }}>
      {segments.map(({ startHour, endHour, pxOffset }, index) => (
        <Fragment key={startHour}>
          {index > 0 && <div className={styles.gap} style={{ top: pxOffset - GAP_H / 2 }} />}
          {/* The line of a gap ends the hours above it. */}
          {hoursBetween(startHour, index < segments.length - 1 ? endHour - 1 : endHour).map(
            (hour) => (
              <div
                key={hour}
                className={lines.hour}
                style={{ top: pxOffset + (hour - startHour) * HOUR_H }}
              >
                {hour < endHour && <span>{hourLabel(hour)}</span>}
              </div>
            ),
          )}
        </Fragment>
      ))}
      {blocks.map((block) => (
        <Block
          key={block.event.id}
          block={block}
          now={now}
          isSelected={block.event.id === selectedId}
          onSelect={onSelect}
        />
      ))}
      {nowTop !== null && <div className={lines.now} style={{ top: nowTop }} />}
      <div
        ref={start}
        className={styles.start}
        style={{ top: Math.max(0, nowTop === null ? (blocks[0]?.top ?? 0) - 20 : nowTop - 40) }}
      />
    </div>
  );
}

interface BlockProps {
  block: PositionedEvent & Column;
  now: Date | undefined;
  isSelected: boolean;
  onSelect: (id: string) => void;
}

function Block({ block, now = new Date(), isSelected, onSelect }: BlockProps) {
  const { event, top, height, col, totalCols } = block;
  const column = `(100% - ${TIME_W}px) / ${totalCols}`;
  return (
    <button
      type="button"
      className={styles.block}
      style={{
        top: top + 1,
        height: height - 2,
        left: `calc(${TIME_W + 1}px + ${column} * ${col})`,
        width: `calc(${column} - 2px)`,
      }}
      aria-pressed={isSelected}
      aria-label={`${event.title || 'Untitled'}, ${formatTimes(event)}`}
      data-short={height < TWO_LINES || undefined}
      data-when={isEventPast(event, now) ? 'past' : isEventNow(event, now) ? 'now' : undefined}
      onClick={() => onSelect(event.id)}
    >
      <strong>
        <EventTitle event={event} />
      </strong>
      <small>
        {formatTime(event.start_time)}
        {event.location && ` · ${event.location}`}
      </small>
    </button>
  );
}
