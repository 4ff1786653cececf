import type { CalendarEvent } from './events';

/** An event's title; struck through when the user has declined it. */
export function EventTitle({
  event,
  empty = 'Untitled',
}: {
  event: CalendarEvent;
  empty?: string;
}) {
  const title = event.title || empty;
  return event.response_status === 'declined' ? <s>{title}</s> : title;
}
