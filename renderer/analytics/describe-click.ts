/*
 * Turns a click into an action that names the control and the nearest label. The label is searched
 * upwards from the clicked element, and the tag name stands in when nothing is found.
 */
import type { AnalyticsAction } from '../../bridge/analytics';

/**
 * Counts the clicked element itself, so at most four ancestors are looked at.
 */
const MAX_STEPS = 5;
const MAX_TEXT_LENGTH = 50;
const PRESSED = 'button, a, [role="button"]';

/** What was clicked, in the words that the page itself has for it. */
export function describeClick(event: MouseEvent): Partial<AnalyticsAction> | undefined {
  const node = event.target;
  // A text node can't be searched for labels, so its parent element is used.
  const target = node instanceof Element ? node : node instanceof Node ? node.parentElement : null;
  if (!target) return undefined;
  const tag = target.tagName.toLowerCase();
  const control = target.closest(`${PRESSED}, input, select`);
  return {
    action_type: 'click',
    item_type: control?.tagName.toLowerCase() ?? tag,
    item_id: labelNear(target) ?? tag,
    metadata: { tag, mouse_position: { x: event.clientX, y: event.clientY } },
  };
}

/** An icon has no name of its own, but the button around it has. */
function labelNear(target: Element): string | undefined {
  let element: Element | null = target;
  for (let step = 0; element && step < MAX_STEPS; step++, element = element.parentElement) {
    // Visible text and title count for pressable elements only; for others the search moves on. An
    // svg inside a "Save" button has no label at step 0, and the button gives "Save" at step 1.
    const label =
      element.id ||
      element.getAttribute('aria-label') ||
      element.getAttribute('data-testid') ||
      (element.matches(PRESSED) && (ownText(element) || element.getAttribute('title')));
    if (label) return label;
  }
  return undefined;
}

function ownText(element: Element): string {
  // Takes direct text nodes only, so the text of nested elements stays out.
  return [...element.childNodes]
    .filter((child) => child.nodeType === Node.TEXT_NODE)
    .map((child) => child.textContent?.trim())
    .filter(Boolean)
    .join(' ')
    .slice(0, MAX_TEXT_LENGTH);
}
