/*
 * Shows a thumbs up and a thumbs down for one reply, starting from its stored feedback. A click
 * changes the component's state and the stored value together.
 */
import { ThumbsDown, ThumbsUp } from 'lucide-react';
import { useState } from 'react';
import { type Feedback, getFeedback, saveFeedback } from '../../core';
import smallButton from '../small-button.module.css';

const THUMBS = [
  { value: 'up', label: 'Good response', tone: 'success', Icon: ThumbsUp },
  { value: 'down', label: 'Bad response', tone: 'error', Icon: ThumbsDown },
] as const;

/** The user's opinion of a reply, kept on this computer. */
export function Rating({ messageId }: { messageId: string }) {
  // The initializer runs at mount alone, so an instance serves a single `messageId`.
  const [rating, setRating] = useState(() => getFeedback(messageId));
  const rate = (value: Feedback) => {
    setRating(value);
    saveFeedback(messageId, value);
  };
  return THUMBS.map(({ value, label, tone, Icon }) => {
    // Clicking the current thumb passes null and takes the rating back: up, then up again, ends at
    // null, while up, then down, ends at down.
    const isCurrent = rating === value;
    return (
      <button
        key={value}
        type="button"
        className={smallButton.button}
        aria-label={label}
        title={label}
        aria-pressed={isCurrent}
        data-tone={isCurrent ? tone : undefined}
        onClick={() => rate(isCurrent ? null : value)}
      >
        <Icon aria-hidden />
      </button>
    );
  });
}
