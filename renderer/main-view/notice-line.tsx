/*
 * Stacks the current notices, each with its text, perhaps an action, and a button to dismiss it.
 * The list itself lives in the UI state: a line goes away by calling `closeNotice`, be it from its
 * timer, its action or the dismiss button.
 */
import { X } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { keyOf, type Notice, useUI, useUIState } from '../app/ui-state';
import { Button, IconButton } from '../ui';
import styles from './notice-line.module.css';

/**
 * Counts for passing notices only; the others get no timer.
 */
const READ_MS = 8_000;

/** Tells of what ended elsewhere, with the way there: one line below the other. */
export function NoticeLines() {
  const { notices } = useUIState();
  return (
    <div className={styles.place} role="status" aria-live="polite" aria-atomic={false}>
      {notices.map((notice) => (
        <NoticeLine key={keyOf(notice)} notice={notice} />
      ))}
    </div>
  );
}

function NoticeLine({ notice }: { notice: Notice }) {
  const { closeNotice } = useUI();
  const { text, reason, action, isPassing } = notice;
  const line = useRef<HTMLDivElement>(null);
  // It comes last, where many don't fit.
  useEffect(() => {
    line.current?.scrollIntoView({ block: 'nearest' });
  }, []);
  useEffect(() => {
    if (!isPassing) return;
    // A new notice object under the same key starts the time over, as the effect depends on the
    // object.
    const timer = setTimeout(() => closeNotice(notice), READ_MS);
    return () => clearTimeout(timer);
  }, [notice, isPassing, closeNotice]);
  return (
    <div ref={line} className={styles.notice} data-passing={isPassing}>
      <span>{[text, reason].filter(Boolean).join(' ')}</span>
      {action && (
        <Button
          size="sm"
          onClick={() => {
            // Closed first, so the line is dismissed even if the action throws.
            closeNotice(notice);
            action.run();
          }}
        >
          {action.label}
        </Button>
      )}
      <IconButton label="Dismiss" onClick={() => closeNotice(notice)}>
        <X />
      </IconButton>
    </div>
  );
}
