import type { ReactNode } from 'react';
import styles from './badge.module.css';

interface Props {
  tone?: 'neutral' | 'accent' | 'success' | 'warning' | 'error';
  children: ReactNode;
}

/** A word or two on the state of something. */
export function Badge({ tone = 'neutral', children }: Props) {
  return (
    <span className={styles.badge} data-tone={tone}>
      {children}
    </span>
  );
}
