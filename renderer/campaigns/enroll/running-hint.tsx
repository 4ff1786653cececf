import type { Campaign } from '../data/records';
import styles from './enroll-panel.module.css';

/** What is added to a running campaign is written to without another question. */
export function RunningHint({ campaign }: { campaign: Campaign }) {
  if (campaign.status !== 'active') return null;
  return (
    <p className={styles.hint}>
      This campaign is running: whom you add now gets its message without further ado.
    </p>
  );
}
