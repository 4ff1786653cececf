import type { ReactNode } from 'react';
import styles from './field-label.module.css';

interface Props {
  /** The id of the control. One that has its name by itself needs none. */
  htmlFor?: string;
  children: ReactNode;
}

/** Stands above a control. */
export function FieldLabel({ htmlFor, children }: Props) {
  return htmlFor ? (
    <label className={styles.label} htmlFor={htmlFor}>
      {children}
    </label>
  ) : (
    <p className={styles.label}>{children}</p>
  );
}
