import { useRef } from 'react';

/** Whether what was chosen in a closing window has taken the focus already. */
export function isFocusTaken(): boolean {
  return document.activeElement !== document.body;
}

/** For a window over the page: the focus goes into it, and back to where it was. */
export function useFocusReturn() {
  const opener = useRef<Element | null>(null);
  return {
    onOpenAutoFocus: () => {
      opener.current = document.activeElement;
    },
    onCloseAutoFocus: () => {
      if (!isFocusTaken() && opener.current instanceof HTMLElement) opener.current.focus();
    },
  };
}
