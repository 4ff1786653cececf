import type { ReactNode } from 'react';
import styles from './list-pane.module.css';

interface Props {
  /** While something else takes up all the room. The list keeps its place meanwhile. */
  hidden: boolean;
  children: ReactNode;
}

/** A panel's list: all of it in the sidebar, a column beside what was chosen in a wide window. */
export function ListPane({ hidden, children }: Props) {
  return (
    <div className={styles.pane} hidden={hidden}>
      {children}
    </div>
  );
}
