import { RingSpinner } from './ring-spinner';
import styles from './state-block.module.css';

/** Holds the place of what is on its way. */
export function Loading({ label = 'Loading' }: { label?: string }) {
  return (
    <div className={styles.block} data-kind="loading">
      <RingSpinner text={label} />
    </div>
  );
}
