import type { ChatMessage } from '../../core';
import styles from './message-block.module.css';

const FORMAT = new Intl.DateTimeFormat(undefined, { hour: '2-digit', minute: '2-digit' });

export function Time({ of: { timestamp } }: { of: ChatMessage }) {
  if (Number.isNaN(timestamp.getTime())) return null;
  return (
    <time className={styles.time} dateTime={timestamp.toISOString()}>
      {FORMAT.format(timestamp)}
    </time>
  );
}
