import { useQuery, useQueryClient } from '@tanstack/react-query';
import { useEffect } from 'react';

const QUERY = ['routines'];
/** Says "today" and "tomorrow" rightly after midnight, too. */
const REFRESH_MS = 60_000;

/** The routines and their finished runs, newest first, kept up to date while the caller is shown. */
export function useRoutines() {
  const client = useQueryClient();
  useEffect(() => {
    const { cron } = window.api;
    const refresh = () => void client.invalidateQueries({ queryKey: QUERY });
    const ends = [
      cron.onRoutineStart(refresh),
      cron.onRoutineComplete(refresh),
      cron.onRoutineCreated(refresh),
      cron.onRoutineUpdated(refresh),
      cron.onRoutineDeleted(refresh),
    ];
    return () => {
      for (const end of ends) end();
    };
  }, [client]);
  return useQuery({ queryKey: QUERY, queryFn: read, refetchInterval: REFRESH_MS });
}

async function read() {
  const { cron } = window.api;
  const [routines, runs, isRunning] = await Promise.all([
    cron.list(),
    // What else there is to know is no reason to show nothing.
    cron.getHistory(100).catch(() => []),
    cron.getStatus().then(
      ({ running }) => running,
      () => true,
    ),
  ]);
  return { routines, runs, isRunning };
}
