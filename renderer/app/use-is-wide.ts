import { useSyncExternalStore } from 'react';

/** From here on a list and what is chosen in it have room beside one another. */
const query = () => window.matchMedia('(min-width: 848px)');

function subscribe(listener: () => void): () => void {
  const media = query();
  media.addEventListener('change', listener);
  return () => media.removeEventListener('change', listener);
}

/** Whether the window has room for two columns; the sidebar it usually is has not. */
export function useIsWide(): boolean {
  return useSyncExternalStore(subscribe, () => query().matches);
}
