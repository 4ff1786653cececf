import type { ReactNode } from 'react';
import styles from './step.module.css';

/** What a step is about. */
export function StepHeading({ title, children }: { title: string; children: ReactNode }) {
  return (
    <header className={styles.heading}>
      <h1>{title}</h1>
      <p>{children}</p>
    </header>
  );
}

/** A question that joins those already there. */
export function Revealed({ children }: { children: ReactNode }) {
  return <div className={styles.revealed}>{children}</div>;
}
