import { useQuery, useQueryClient } from '@tanstack/react-query';
import { useEffect, useState } from 'react';
import { messageOf } from '../../../bridge/shared/message-of';
import { getAllCalendarConnections, getCalendarEvents, syncCalendar } from '../../app/rest';
import { googleAccountsKey } from '../../settings';
import { type CalendarEvent, countEvents, readEvents, readIsConnected } from './events';

const SYNC_INTERVAL_MS = 5 * 60_000;
/** A calendar that was synced this short a time ago needs no sync when a screen opens. */
const SYNC_COOLDOWN_MS = 60_000;
/** An answer holds no more than this, the earliest first. */
const MOST_EVENTS = 500;
const NONE: CalendarEvent[] = [];

/**
 * The events of the user's calendars. The backend keeps a copy of them, which it brings up to date when
 * it is asked to sync: at first, every few minutes, and whenever `sync` is called.
 */
export function useCalendarEvents(daysAhead = 7, daysBehind = 0) {
  const client = useQueryClient();
  const [failedSync, setFailedSync] = useState<{ error: string; at: number }>();
  useSyncAfterConsent();

  const connection = useQuery({
    // Among the connected accounts: whatever changes these brings it up to date as well.
    queryKey: [...googleAccountsKey('calendar'), 'is-connected'],
    queryFn: async () => readIsConnected(await getAllCalendarConnections()),
  });
  const connected = connection.data ?? false;

  const copy = useQuery({
    queryKey: ['calendar', 'sync'],
    queryFn: async () => {
      await syncCalendar();
      void client.invalidateQueries({ queryKey: ['calendar', 'events'] });
      return true;
    },
    enabled: connected,
    staleTime: SYNC_COOLDOWN_MS,
    refetchInterval: SYNC_INTERVAL_MS,
    refetchIntervalInBackground: true,
  });

  const events = useQuery({
    queryKey: ['calendar', 'events', daysAhead, daysBehind],
    queryFn: () => loadEvents(daysAhead, daysBehind),
    // Before its first sync the backend may know of none. A sync that failed holds up nothing.
    enabled: connected && copy.isFetched,
  });

  const sync = async () => {
    const { error } = await copy.refetch();
    if (!error) return;
    // What was just added is among them also without a sync.
    await events.refetch();
    const text = messageOf(error) || 'Sync failed';
    if (!text.includes('rate limited')) setFailedSync({ error: text, at: Date.now() });
  };

  const syncError = failedSync && failedSync.at >= events.dataUpdatedAt ? failedSync.error : null;
  return {
    events: events.data ?? NONE,
    /** Until there is something to show, or a reason why not. */
    loading: connection.isPending || (connected && events.isPending),
    connected,
    /** Why there is nothing to show: not even whether a calendar is connected may be known. */
    failure: connection.data === undefined ? connection.error : events.data ? null : events.error,
    /** What went wrong since the events were last read. */
    error: events.error?.message ?? syncError,
    sync,
    refetch: () => void (connected ? events : connection).refetch(),
  };
}

/** The events of a calendar that was connected just now are not there before a sync. */
function useSyncAfterConsent() {
  const client = useQueryClient();
  useEffect(
    () =>
      window.api.calendar.onOAuthSuccess(() => {
        void client.invalidateQueries({ queryKey: ['calendar', 'sync'] });
        void client.invalidateQueries({ queryKey: googleAccountsKey('calendar') });
      }),
    [client],
  );
}

async function loadEvents(daysAhead: number, daysBehind: number): Promise<CalendarEvent[]> {
  const answer = await getCalendarEvents(daysAhead, daysBehind, MOST_EVENTS);
  const events = readEvents(answer);
  if (daysBehind === 0 || countEvents(answer) < MOST_EVENTS) return events;
  // A full past must not cost the user what lies ahead.
  const ahead = readEvents(await getCalendarEvents(daysAhead, 0, MOST_EVENTS));
  return [...new Map([...events, ...ahead].map((event) => [event.id, event])).values()];
}
