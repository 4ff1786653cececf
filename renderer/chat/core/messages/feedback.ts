/*
 * Keeps one rating per message id in a key-value store, the window's local storage unless another
 * is given. A failing read or write is logged instead of thrown, and a failed read counts as no
 * rating.
 */
import type { KeyValueStore } from '../surroundings';

export type Feedback = 'up' | 'down' | null;

const keyOf = (messageId: string) => `tindral_feedback_v1_${messageId}`;

export function getFeedback(
  messageId: string,
  storage: KeyValueStore = window.localStorage,
): Feedback {
  try {
    const stored = storage.getItem(keyOf(messageId));
    // Anything but the two known words, a missing entry included, reads as null.
    return stored === 'up' || stored === 'down' ? stored : null;
  } catch (error) {
    console.error('[Persistence] Failed to load feedback:', error);
    return null;
  }
}

/** Keeps the user's rating of a message; null takes it back. */
export function saveFeedback(
  messageId: string,
  value: Feedback,
  storage: KeyValueStore = window.localStorage,
): void {
  try {
    if (value) storage.setItem(keyOf(messageId), value);
    else storage.removeItem(keyOf(messageId));
  } catch (error) {
    console.error('[Persistence] Failed to save feedback:', error);
  }
}
