export const COMPOSER_INPUT_ID = 'msg-input';

/** Puts the cursor behind the text in the composer, once that shows its latest text. */
export function focusComposer(): void {
  requestAnimationFrame(() => {
    const input = document.getElementById(COMPOSER_INPUT_ID);
    if (!(input instanceof HTMLTextAreaElement)) return;
    input.focus();
    input.setSelectionRange(input.value.length, input.value.length);
  });
}

/** Whether the user is typing somewhere, so that single keys are letters and the focus stays. */
export function isTyping(element: Element | null = document.activeElement): boolean {
  return (
    element instanceof HTMLElement &&
    (element.isContentEditable || element.matches('input, textarea, select'))
  );
}
