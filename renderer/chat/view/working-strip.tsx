import { useIsWorking } from '../core';
import styles from './working-strip.module.css';

/** Says that the agent is at work, and how to stop it. */
export function WorkingStrip() {
  if (!useIsWorking()) return null;
  return (
    <div className={styles.working}>
      <span className={styles.dot} />
      Agent is working...
      <span className={styles.hint}>Esc to stop</span>
    </div>
  );
}
