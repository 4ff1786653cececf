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
  /** What was picked in the month, for the day to begin with. */
  const [focused, setFocused] = useState<CalendarEvent>();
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
            setFocused(undefined);
            setView(next);
          }}
        />
      </div>
      {isAdding && (
        <QuickAddEvent
          onCancel={onAddingEnd}
          onCreated={() => {
            onAddingEnd();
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
            events={events}
            now={now}
            initialExpandedId={focused?.id}
            initialDateStr={focused && localDateKey(focused.start_time)}
            onJoinAndRecord={onJoinAndRecord}
          />
        ) : view === 'week' ? (
          <CalendarWeekView events={events} now={now} onJoinAndRecord={onJoinAndRecord} />
        ) : (
          <CalendarMonthView
            events={events}
            now={now}
            onEventClick={(id) => {
              setFocused(events.find((event) => event.id === id));
              setView('today');
            }}
          />
        )}
      </div>
    </div>
  );
}
