/*
 * Switches between the day, week and month views of the calendar and holds the form for a new
 * event above them. A click in the month or a newly created event sets the focused day and changes
 * to the day view, which is keyed by that focus and so mounts afresh with it. Events and their
 * loading state come from the parent through the calendar prop.
 */
import { useState } from 'react';
import { errorText } from '../../app/friendly-errors';
import { Banner, FilterPills, LoadError, Loading } from '../../ui';
import type { CalendarEvent } from './events';
import { CalendarMonthView } from './month-view';
import { QuickAddEvent } from './quick-add-event';
import styles from './schedule-tab.module.css';
import { localDateKey } from './times';
import { CalendarTodayView } from './today-view';
import type { useCalendarEvents } from './use-calendar-events';
import { CalendarWeekView } from './week-view';

const VIEWS = [
  { id: 'today', label: 'Today' },
  { id: 'week', label: 'Week' },
  { id: 'month', label: 'Month' },
] as const;

interface Props {
  calendar: ReturnType<typeof useCalendarEvents>;
  now: Date;
  todayCount: number;
  isAdding: boolean;
  /** The form is done with, whether it has added an event or not. */
  onAddingEnd: () => void;
  onJoinAndRecord: (event: CalendarEvent) => void;
}

/** The user's calendar, by day, week or month. */
export function ScheduleTab({
  calendar,
  now,
  todayCount,
  isAdding,
  onAddingEnd,
  onJoinAndRecord,
}: Props) {
  const { events, loading, failure, error, sync, refetch } = calendar;
  const [view, setView] = useState<(typeof VIEWS)[number]['id']>('today');
  /** The day to begin with, such as "2025-03-07", and the event to show there. */
  const [focused, setFocused] = useState<{ day: string; eventId?: string }>();
  // Takes a moment or a Date and reduces it to its local day. Without an event id, as from a click
  // on a day, that day opens with nothing selected.
  const show = (date: string | Date, eventId?: string) => {
    setFocused({ day: localDateKey(date), eventId });
    setView('today');
  };
  // A failure replaces the whole tab and offers a retry, whereas error only puts a warning above
  // the events that are there.
  if (failure) {
    return (
      <LoadError title="Your calendar could not be loaded" error={failure} onRetry={refetch} />
    );
  }

  return (
    <div className={styles.schedule}>
      <div className={styles.head}>
        <p>Today{!loading && ` · ${todayCount} event${todayCount === 1 ? '' : 's'}`}</p>
        <FilterPills
          label="Calendar view"
          options={VIEWS}
          value={view}
          onChange={(next) => {
            // Forgets the focused day, so that coming back to the day view by its pill begins at
            // today.
            setFocused(undefined);
            setView(next);
          }}
        />
      </div>
      {isAdding && (
        <QuickAddEvent
          onCancel={onAddingEnd}
          onCreated={(start, eventId) => {
            onAddingEnd();
            // The new event may not be among the events yet. The day view keeps the id even while
            // nothing matches it, so the details appear once an event with that id arrives.
            show(start, eventId);
            void sync();
          }}
        />
      )}
      {error && <Banner tone="warning">{errorText(error)}</Banner>}
      <div className={styles.view} data-demo-tour="meetings-calendar">
        {loading ? (
          <Loading label="Loading schedule..." />
        ) : view === 'today' ? (
          <CalendarTodayView
            key={JSON.stringify(focused)}
            events={events}
            now={now}
            initialExpandedId={focused?.eventId}
            initialDateStr={focused?.day}
            onJoinAndRecord={onJoinAndRecord}
          />
        ) : view === 'week' ? (
          <CalendarWeekView events={events} now={now} onJoinAndRecord={onJoinAndRecord} />
        ) : (
          <CalendarMonthView
            events={events}
            now={now}
            onEventClick={(id) => {
              // The day view lists an event under the day it begins. One from 7 to 9 March that is
              // clicked on the 8th therefore has to open on the 7th, which its start tells.
              const event = events.find((one) => one.id === id);
              if (event) show(event.start_time, id);
            }}
            onDayClick={show}
          />
        )}
      </div>
    </div>
  );
}
