import { useSyncExternalStore } from 'react';
import type { Observable } from './observable';

/** The value of this moment; each change redraws the caller. */
export function useValue<T>(observable: Observable<T>): T {
  return useSyncExternalStore(observable.subscribe, () => observable.value);
}
