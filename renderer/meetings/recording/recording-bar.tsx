/*
 * Shows a recording's state, time and buttons purely from its props; it keeps no state, so a press
 * changes nothing here until the parent passes a new isPaused.
 */
import { Pause, Play, Square } from 'lucide-react';
import { IconButton, LiveDot } from '../../ui';
import { formatElapsed } from '../calendar/times';
import { AudioBars } from './audio-bars';
import styles from './recording-bar.module.css';

interface Props {
  /** Recorded seconds. */
  elapsed: number;
  /**
   * Drawn only while the recording runs; the bars are taken away during a pause.
   */
  audioLevel: number;
  isPaused: boolean;
  /**
   * Only one of this and onResume can be pressed at a time, as isPaused picks the button; onStop
   * is offered in both cases.
   */
  onPause: () => void;
  onResume: () => void;
  onStop: () => void;
}

/** A recording that runs or is paused, and what can be done with it. */
export function RecordingBar({ elapsed, audioLevel, isPaused, ...actions }: Props) {
  // When not paused, data-paused becomes undefined, and React leaves the attribute out altogether.
  return (
    <section className={styles.bar} aria-label="Recording" data-paused={isPaused || undefined}>
      <LiveDot tone="error" isPaused={isPaused} />
      <span className={styles.state} role="status">
        {isPaused ? 'Paused' : 'Recording'}
      </span>
      {!isPaused && <AudioBars audioLevel={audioLevel} color="var(--error)" />}
      <time className={styles.time}>{formatElapsed(elapsed)}</time>
      <span className={styles.actions}>
        {isPaused ? (
          <IconButton label="Resume" className={styles.round} onClick={actions.onResume}>
            <Play fill="currentColor" />
          </IconButton>
        ) : (
          <IconButton label="Pause" className={styles.round} onClick={actions.onPause}>
            <Pause fill="currentColor" />
          </IconButton>
        )}
        <IconButton
          label="Stop recording"
          tooltipSide="left"
          className={`${styles.round} ${styles.stop}`}
          onClick={actions.onStop}
        >
          <Square fill="currentColor" />
        </IconButton>
      </span>
    </section>
  );
}
