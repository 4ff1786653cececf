import type { ReactNode } from 'react';
import styles from './pill-buttons.module.css';

interface Props {
  label: string;
  className?: string;
  /** Plain buttons, each for something one may ask for. */
  children: ReactNode;
}

export function PillButtons({ label, className = '', children }: Props) {
  return (
    <fieldset className={`${styles.pills} ${className}`} aria-label={label}>
      {children}
    </fieldset>
  );
}
