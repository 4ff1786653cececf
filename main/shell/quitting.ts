let quitting = false;

/** Whether the application is on its way out, so that closing a window really closes it. */
export function isQuitting(): boolean {
  return quitting;
}

/** `false` takes it back, when an installation that would have ended the application fails. */
export function setQuitting(value = true): void {
  quitting = value;
}
