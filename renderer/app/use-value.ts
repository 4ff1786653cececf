import { useSyncExternalStore } from 'react';
import type { Observable } from './observable';

/**
 * The value of this moment, or what `pick` finds in it; the caller is redrawn only when that is another
 * thing than before.
 */
export function useValue<T>(observable: Observable<T>): T;
export function useValue<T, Picked>(observable: Observable<T>, pick: (value: T) => Picked): Picked;
export function useValue<T>(observable: Observable<T>, pick: (value: T) => unknown = (now) => now) {
  return useSyncExternalStore(observable.subscribe, () => pick(observable.value));
}
