import { useEffect } from 'react';

export const COMPOSER_INPUT_ID = 'msg-input';

/** Puts the cursor behind the text in the composer, once that shows its latest text. */
export function focusComposer(): void {
  focusEnd(COMPOSER_INPUT_ID);
}

/**
 * Puts the cursor into a field each time it becomes ready, or is there for something else, unless
 * the user types elsewhere or chooses from a menu, which would close.
 */
export function useFocusWhen(isReady: boolean, inputId: string, subject?: string): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new subject is a reason by itself
  useEffect(() => {
    if (isReady && !isTyping() && !isMenuOpen()) focusEnd(inputId);
  }, [isReady, inputId, subject]);
}

function focusEnd(inputId: string): void {
  requestAnimationFrame(() => {
    const input = document.getElementById(inputId);
    if (!(input instanceof HTMLTextAreaElement)) return;
    input.focus();
    input.setSelectionRange(input.value.length, input.value.length);
  });
}

/** Whether the user is typing somewhere, so that single keys are letters and the focus stays. */
export function isTyping(): boolean {
  const element = document.activeElement;
  return (
    element instanceof HTMLElement &&
    (element.isContentEditable || element.matches('input, textarea, select'))
  );
}

function isMenuOpen(): boolean {
  return document.querySelector('[role="menu"][data-state="open"]') !== null;
}
