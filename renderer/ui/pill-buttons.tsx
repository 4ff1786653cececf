import type { ReactNode } from 'react';
import styles from './pills.module.css';

interface Props {
  label: string;
  className?: string;
  /** Plain buttons, each for something one may ask for. */
  children: ReactNode;
}

export function PillButtons({ label, className = '', children }: Props) {
  return (
    <fieldset className={`${styles.pills} ${styles.large} ${className}`} aria-label={label}>
      {children}
    </fieldset>
  );
}
