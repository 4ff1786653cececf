import { type RefObject, useEffect } from 'react';

/** What stays in sight from one page to the next. */
const OVERLAP_PX = 60;

/** PageUp and PageDown turn the pages of `area` wherever the focus is, unless that scrolls by itself. */
export function usePageKeys(area: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      const direction = { PageUp: -1, PageDown: 1 }[event.key];
      const element = area.current;
      if (!direction || !element || event.defaultPrevented || !element.checkVisibility()) return;
      if (event.shiftKey || event.ctrlKey || event.altKey || event.metaKey) return;
      if (hasPagesOfItsOwn(document.activeElement)) return;
      event.preventDefault();
      element.scrollBy({ top: direction * (element.clientHeight - OVERLAP_PX) });
    };
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  }, [area]);
}

/** Whether the focus is in a window over the page, or in something that scrolls. */
function hasPagesOfItsOwn(focused: Element | null): boolean {
  if (focused?.closest('[role="dialog"], [role="alertdialog"], [role="menu"], [role="listbox"]')) {
    return true;
  }
  for (
    let element = focused;
    element && element !== document.body;
    element = element.parentElement
  ) {
    const scrolls = /auto|scroll/.test(getComputedStyle(element).overflowY);
    if (scrolls && element.scrollHeight > element.clientHeight) return true;
  }
  return false;
}
