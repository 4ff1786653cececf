/*
 * Draws a labelled bar, filled to `value` percent.
 */
import { Progress } from 'radix-ui';
import styles from './progress-bar.module.css';

interface Props {
  /** In percent. */
  value: number;
  label: string;
}

export function ProgressBar({ value, label }: Props) {
  // `|| 0` catches NaN, which the clamp alone would let through; 130 becomes 100 and -5 becomes 0.
  const percent = Math.min(100, Math.max(0, value || 0));
  return (
    <Progress.Root className={styles.bar} value={percent} aria-label={label}>
      <Progress.Indicator className={styles.done} style={{ width: `${percent}%` }} />
    </Progress.Root>
  );
}
