import { type RefObject, useEffect } from 'react';

/**
 * Closes a view that lies over others. Menus and dialogs over it take the key first and mark it as used;
 * what is hidden or covered leaves it alone.
 */
export function useEscape(view: RefObject<HTMLElement | null>, onClose: () => void, isOn = true) {
  useEffect(() => {
    if (!isOn) return;
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || event.defaultPrevented || event.isComposing) return;
      if (!view.current?.checkVisibility() || view.current.closest('[inert]')) return;
      event.preventDefault();
      onClose();
    };
    document.addEventListener('keydown', onKeyDown);
    return () => document.removeEventListener('keydown', onKeyDown);
  }, [view, onClose, isOn]);
}
