import { useCallback, useEffect, useEffectEvent, useState } from 'react';

/** The time, anew at every tick: one clock for all that a screen draws by it. */
export function useNow(everyMs: number): Date {
  const [now, setNow] = useState(() => new Date());
  useEffect(() => {
    const timer = setInterval(() => setNow(new Date()), everyMs);
    return () => clearInterval(timer);
  }, [everyMs]);
  return now;
}

/** Does something after a while, as long as `isOn`. */
export function useAfter(ms: number, isOn: boolean, action: () => void): void {
  const act = useEffectEvent(action);
  useEffect(() => {
    if (!isOn) return;
    const timer = setTimeout(() => act(), ms);
    return () => clearTimeout(timer);
  }, [ms, isOn]);
}

/** State that goes by itself: a value is undefined again once it has stood for its time. */
export function usePassing<Value>(usualMs: number) {
  const [shown, setShown] = useState<{ value: Value; forMs: number }>();
  useEffect(() => {
    if (!shown || shown.forMs === Number.POSITIVE_INFINITY) return;
    const timer = setTimeout(() => setShown(undefined), shown.forMs);
    return () => clearTimeout(timer);
  }, [shown]);
  const show = useCallback(
    (value: Value | undefined, forMs = usualMs) =>
      setShown(value === undefined ? undefined : { value, forMs }),
    [usualMs],
  );
  return [shown?.value, show] as const;
}

/** A text once it has not changed for a moment. */
export function useSettled(text: string, pauseMs: number): string {
  const [settled, setSettled] = useState(text);
  useEffect(() => {
    const timer = setTimeout(() => setSettled(text), pauseMs);
    return () => clearTimeout(timer);
  }, [text, pauseMs]);
  return settled;
}

/** From then on nobody has to wait for an answer. */
const LATE_MS = 3_000;

/** Whether the answer to a request is late: a dialog that waits for it can then be closed. */
export function useIsLate(isWaiting: boolean): boolean {
  const [isLate, setIsLate] = useState(false);
  useEffect(() => {
    if (!isWaiting) return;
    const timer = setTimeout(() => setIsLate(true), LATE_MS);
    return () => {
      clearTimeout(timer);
      setIsLate(false);
    };
  }, [isWaiting]);
  return isLate;
}
