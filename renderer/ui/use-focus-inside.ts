import { type RefObject, useEffect } from 'react';

/** For what takes the place of the list or covers it: the focus goes there, and back at the end. */
export function useFocusInside(view: RefObject<HTMLElement | null>, isOn: boolean): void {
  useEffect(() => {
    if (!isOn) return;
    const element = view.current;
    const opener = document.activeElement;
    const surroundings = element?.parentElement?.closest<HTMLElement>('[tabindex="-1"]');
    if (!element?.contains(opener)) element?.focus({ preventScroll: true });
    return () => {
      const current = document.activeElement;
      const isLost = current === document.body || element?.contains(current);
      if (!isLost) return;
      // What opened it may be gone: a dialog's button, a row of a list that was loaded anew.
      const isThere = opener !== document.body && opener?.checkVisibility();
      const next = isThere ? (opener as HTMLElement) : surroundings;
      next?.focus({ preventScroll: true });
    };
  }, [view, isOn]);
}
