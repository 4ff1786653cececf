/*
 * Frames the details of a selected event under its title, with a button that closes them; the body
 * comes from the caller as children. One ref to the section serves both hooks and the scrolling.
 */
import { X } from 'lucide-react';
import { type ReactNode, useEffect, useRef } from 'react';
import { IconButton, useEscape, useFocusInside } from '../../ui';
import styles from './event-panel.module.css';
import { EventTitle } from './event-title';
import type { CalendarEvent } from './events';

interface Props {
  event: CalendarEvent;
  className?: string;
  onClose: () => void;
  children: ReactNode;
}

/** What is known of the event that is selected in a grid. */
export function EventPanel({ event, className = '', onClose, children }: Props) {
  // The scrolling below depends on the event's id alone, so a newly loaded copy of the same event
  // doesn't move the page again.
  const panel = useRef<HTMLElement>(null);
  useEscape(panel, onClose);
  useFocusInside(panel, true);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each event comes into sight
  useEffect(
    () => void panel.current?.scrollIntoView({ block: 'nearest', behavior: 'smooth' }),
    [event.id],
  );
  return (
    <section ref={panel} className={`${styles.panel} ${className}`} aria-label="Event details">
      <header>
        <h3>
          <EventTitle event={event} />
        </h3>
        <IconButton label="Close event details" onClick={onClose}>
          <X />
        </IconButton>
      </header>
      {children}
    </section>
  );
}
