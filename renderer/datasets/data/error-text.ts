import { getFriendlyErrorMessage, isTechnicalError } from '../../app/friendly-errors';

/** What to tell of a failure: the backend's own sentences as they are, others in friendly words. */
export function errorText(error: unknown): string {
  const text = error instanceof Error ? error.message : String(error);
  return isTechnicalError(text) ? getFriendlyErrorMessage(text).message : text;
}
