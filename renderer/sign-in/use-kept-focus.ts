import { useLayoutEffect, useRef } from 'react';

/** A disabled field loses the focus: puts it back when the wait is over. */
export function useKeptFocus(disabled: boolean) {
  const focused = useRef<Element | null>(null);
  useLayoutEffect(() => {
    if (disabled) focused.current = document.activeElement;
    else if (focused.current instanceof HTMLElement) focused.current.focus();
  }, [disabled]);
}
