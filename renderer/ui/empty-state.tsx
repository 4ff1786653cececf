import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import styles from './state-block.module.css';

interface Props {
  icon: LucideIcon;
  title: string;
  text?: ReactNode;
  /** The buttons that lead on from here. */
  children?: ReactNode;
}

/** Stands where there is nothing yet, and says what would be there. */
export function EmptyState({ icon: Icon, title, text, children }: Props) {
  return (
    <div className={styles.block}>
      <Icon aria-hidden />
      <h2 className={styles.title}>{title}</h2>
      {text && <p className={styles.text}>{text}</p>}
      {children && <div className={styles.actions}>{children}</div>}
    </div>
  );
}
