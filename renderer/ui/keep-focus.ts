/** React and the windows over the page move the focus by themselves, if at all, before this time. */
const GRACE_MS = 50;
/** A window over the page may go together with the button that opened it. */
const REMEMBERED = 5;

interface Place {
  element: HTMLElement;
  /** Where the element stood, from the inside out. */
  levels: { parent: Element; index: number }[];
}

/**
 * What has the focus may go: a step that was left, a row that was deleted, a button that can't be
 * pressed any more. The keyboard's place is then what stands there now, and not the top of the page.
 */
export function keepFocus(): void {
  const places: Place[] = [];
  document.addEventListener('focusout', ({ target, relatedTarget }) => {
    if (!(target instanceof HTMLElement)) return;
    places.unshift(placeOf(target));
    places.length = Math.min(places.length, REMEMBERED);
    if (relatedTarget) return;
    setTimeout(() => {
      // Whoever clicks beside it means to leave it; a locked field is given back by its screen.
      const isLeft = canBeSeen(target) && !target.matches('button:disabled');
      if (!isLeft && document.activeElement === document.body) find(places)?.focus(QUIETLY);
    }, GRACE_MS);
  });
}

const QUIETLY = { preventScroll: true };

function placeOf(element: HTMLElement): Place {
  const levels: Place['levels'] = [];
  for (let child: Element = element; child.parentElement; child = child.parentElement) {
    const parent = child.parentElement;
    if (parent === document.body) break;
    levels.push({ parent, index: [...parent.children].indexOf(child) });
  }
  return { element, levels };
}

function find(places: readonly Place[]): HTMLElement | undefined {
  for (const { element, levels } of places) {
    if (isOfUse(element)) return element;
    for (const { parent, index } of levels) {
      const near = [parent.children[index], parent.children[index - 1]];
      // Whoever presses Enter twice must not press a neighbour, which may delete something.
      const next = near.find((one) => isOfUse(one) && !one.matches('button, a'));
      if (next instanceof HTMLElement) return focusable(next);
    }
  }
  return undefined;
}

const canBeSeen = (element: HTMLElement) =>
  element.isConnected && !element.closest('[inert]') && element.checkVisibility();

const isOfUse = (element: Element | undefined): element is HTMLElement =>
  element instanceof HTMLElement &&
  canBeSeen(element) &&
  !element.matches(':disabled') &&
  (element.tabIndex >= 0 || element.textContent !== '');

/** A field itself; otherwise the heading of what is there, or all of it, for as long as it has the focus. */
function focusable(element: HTMLElement): HTMLElement {
  if (element.tabIndex >= 0) return element;
  const target = element.querySelector<HTMLElement>('h1, h2, h3') ?? element;
  if (!target.hasAttribute('tabindex')) {
    target.tabIndex = -1;
    target.dataset.place = '';
    const leave = () => {
      target.removeAttribute('tabindex');
      delete target.dataset.place;
    };
    target.addEventListener('blur', leave, { once: true });
  }
  return target;
}
