let quitting = false;

/** Whether the application is on its way out, so that closing a window really closes it. */
export function isQuitting(): boolean {
  return quitting;
}

export function setQuitting(): void {
  quitting = true;
}
