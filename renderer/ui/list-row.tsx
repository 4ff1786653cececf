import type { ReactNode } from 'react';
import styles from './list-row.module.css';

interface Props {
  /** Tells at a glance what it is. */
  mark: ReactNode;
  title: string;
  detail?: string;
  time?: string;
  /** Shown beside the list. */
  isOpen: boolean;
  onClick: () => void;
  'aria-label'?: string;
}

/** One of many that can be opened. */
export function ListRow({ mark, title, detail, time, isOpen, ...rest }: Props) {
  // A name of its own hides what the row shows besides.
  const more = rest['aria-label'] && [detail, time].filter(Boolean).join(', ');
  return (
    <button
      type="button"
      className={styles.row}
      aria-current={isOpen || undefined}
      aria-description={more}
      {...rest}
    >
      {mark}
      <span className={styles.words}>
        <strong>{title}</strong>
        <time>{time}</time>
        {detail && <small>{detail}</small>}
      </span>
    </button>
  );
}
