import { type ReactNode, useId } from 'react';
import styles from './group.module.css';

interface Props {
  title: string;
  /** Each child is a row of the card. */
  children: ReactNode;
}

/** Settings that belong together: their heading over a card. */
export function Group({ title, children }: Props) {
  const id = useId();
  return (
    <section className={styles.group} aria-labelledby={id}>
      <h2 id={id}>{title}</h2>
      <div className={styles.card}>{children}</div>
    </section>
  );
}

/** Two fields side by side. */
export function Pair({ children }: { children: ReactNode }) {
  return <div className={styles.pair}>{children}</div>;
}

interface RowProps {
  title: string;
  text?: ReactNode;
  /** What can be done about it. */
  children?: ReactNode;
}

export function Row({ title, text, children }: RowProps) {
  return (
    <div className={styles.row}>
      <div className={styles.text}>
        <strong>{title}</strong>
        {text && <p>{text}</p>}
      </div>
      {children}
    </div>
  );
}
