import { useRef } from 'react';

/** Whether what was chosen in a closing window has taken the focus already. */
function isFocusTaken(): boolean {
  return document.activeElement !== document.body;
}

/** For a small window that closes: the focus goes back to its button, unless it is taken. */
export function keepTakenFocus(event: Event): void {
  if (isFocusTaken()) event.preventDefault();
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
