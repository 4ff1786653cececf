import type { LucideIcon } from 'lucide-react';
import styles from './panels.module.css';

export interface ComingProps {
  icon: LucideIcon;
  title: string;
  text?: string;
}

/** Holds the place of a panel that doesn't exist yet, and says so. */
export function ComingPanel({ icon: Icon, title, text }: ComingProps) {
  return (
    <div className={styles.coming}>
      <Icon aria-hidden />
      <h1>{title}</h1>
      {text && <p>{text}</p>}
      <small>Coming soon</small>
    </div>
  );
}
