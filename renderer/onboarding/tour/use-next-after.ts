import { useEffect, useEffectEvent } from 'react';

export const AUTO_PROGRESS_MS = 8_000;

/** Goes on after a while, as long as `isOn`. */
export function useNextAfter(ms: number, isOn: boolean, onNext: () => void): void {
  const next = useEffectEvent(onNext);
  useEffect(() => {
    if (!isOn) return;
    const timer = setTimeout(() => next(), ms);
    return () => clearTimeout(timer);
  }, [ms, isOn]);
}
