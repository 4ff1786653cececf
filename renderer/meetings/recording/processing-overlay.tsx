/*
 * Draws the strip that tells how far the notes of a recording are: the stage picks a label and a
 * bar position, and done swaps the dots for a check mark.
 */
import { Check } from 'lucide-react';
import { Button, ProgressBar } from '../../ui';
import styles from './processing-overlay.module.css';
import type { ProcessingStage } from './use-recording';

/**
 * The percentages are fixed points, not measured progress: the bar stands at 45 for the whole of
 * transcribing, then jumps to 85.
 */
const STAGES: Record<ProcessingStage, { label: string; progress: number }> = {
  transcribing: { label: 'Transcribing audio', progress: 45 },
  structuring: { label: 'Structuring notes', progress: 85 },
  done: { label: 'All set!', progress: 100 },
};

interface Props {
  stage: ProcessingStage;
  /**
   * Without it no Cancel button is shown; with it the button still goes once the stage is done.
   */
  onCancel?: () => void;
}

/** How far the notes of a finished recording are. */
export function ProcessingOverlay({ stage, onCancel }: Props) {
  const { label, progress } = STAGES[stage];
  const isDone = stage === 'done';
  return (
    <section className={styles.strip} data-done={isDone || undefined} aria-label="Meeting notes">
      <span className={styles.mark}>
        {isDone && <Check size={14} strokeWidth={3} aria-hidden />}
      </span>
      <div className={styles.middle}>
        <span className={styles.label} role="status">
          {label}
          {!isDone && (
            <span className={styles.dots} aria-hidden>
              <i />
              <i />
              <i />
            </span>
          )}
        </span>
        <ProgressBar value={progress} label={label} />
      </div>
      {!isDone && onCancel && (
        <Button size="sm" variant="ghost" onClick={onCancel}>
          Cancel
        </Button>
      )}
    </section>
  );
}
