import { type RefObject, useEffect } from 'react';

/** For what takes the place of the list or covers it: the focus goes there, and back at the end. */
export function useFocusInside(view: RefObject<HTMLElement | null>, isOn: boolean): void {
  useEffect(() => {
    if (!isOn) return;
    const element = view.current;
    const opener = document.activeElement;
    if (!element?.contains(opener)) element?.focus({ preventScroll: true });
    return () => {
      const current = document.activeElement;
      const isLost = current === document.body || element?.contains(current);
      if (isLost && opener instanceof HTMLElement) opener.focus({ preventScroll: true });
    };
  }, [view, isOn]);
}
