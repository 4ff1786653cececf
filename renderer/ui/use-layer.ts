import { type RefObject, useEffect } from 'react';
import { useEscape } from './use-escape';

/**
 * For what lies over a part of the page and leaves the rest usable: it takes the focus and gives it
 * back, and Escape closes it.
 */
export function useLayer(layer: RefObject<HTMLElement | null>, onClose: () => void): void {
  useFocusWhileOpen(layer);
  useEscape(layer, onClose);
}

/** The focus goes into the layer, and back to where it was unless the user has moved it since. */
function useFocusWhileOpen(layer: RefObject<HTMLElement | null>) {
  useEffect(() => {
    const element = layer.current;
    const opener = document.activeElement;
    if (!element?.contains(opener)) element?.focus();
    return () => {
      const current = document.activeElement;
      const isLost = current === document.body || element?.contains(current);
      if (isLost && opener instanceof HTMLElement) opener.focus();
    };
  }, [layer]);
}
