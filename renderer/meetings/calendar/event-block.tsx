import type { CSSProperties, ReactNode } from 'react';
import styles from './event-block.module.css';
import { EventTitle } from './event-title';
import type { CalendarEvent } from './events';
import { formatTimes, isEventNow, isEventPast } from './times';

/** From this height on, a block has room for a line under the title. */
export const TWO_LINES = 32;

interface Props {
  event: CalendarEvent;
  now: Date;
  isSelected: boolean;
  onSelect: (id: string) => void;
  className: string | undefined;
  style: CSSProperties;
  /** What stands beside the title. */
  children: ReactNode;
}

/** An event in its place among a day's hours. */
export function EventBlock({
  event,
  now,
  isSelected,
  onSelect,
  className,
  style,
  children,
}: Props) {
  return (
    <button
      type="button"
      className={`${styles.event} ${styles.block} ${className}`}
      style={style}
      aria-pressed={isSelected}
      aria-label={`${event.title || 'Untitled'}, ${formatTimes(event)}`}
      data-when={isEventPast(event, now) ? 'past' : isEventNow(event, now) ? 'now' : undefined}
      onClick={() => onSelect(event.id)}
    >
      <strong>
        <EventTitle event={event} />
      </strong>
      {children}
    </button>
  );
}
