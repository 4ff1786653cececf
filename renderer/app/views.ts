import { type RefObject, useEffect, useEffectEvent, useState } from 'react';

/** The views that were open so far: each loads when it is first shown, and then stays. */
export function useVisited<Id>(current: Id): readonly Id[] {
  const [visited, setVisited] = useState<readonly Id[]>([current]);
  if (!visited.includes(current)) setVisited([...visited, current]);
  return visited;
}

/** Whether somebody is writing in a view, whom nothing that changes by itself may interrupt. */
export const isTypedIn = (view: RefObject<HTMLElement | null>): boolean =>
  view.current?.querySelector('input:focus, textarea:focus') != null;

/**
 * Refreshes a view each time it is in its place again: the agent may have been at work meanwhile.
 * What is loading at that moment, as on the first visit, is fresh enough.
 */
export function useFreshOnReturn(
  place: string | boolean,
  refresh: (options: { cancelRefetch: false }) => unknown,
): void {
  const refreshNow = useEffectEvent(() => void refresh({ cancelRefetch: false }));
  useEffect(() => {
    if (place) refreshNow();
  }, [place]);
}
