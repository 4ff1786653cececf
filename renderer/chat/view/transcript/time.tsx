import { memo } from 'react';
import styles from './message-block.module.css';

const FORMAT = new Intl.DateTimeFormat(undefined, { hour: '2-digit', minute: '2-digit' });

export const Time = memo(function Time({ at: timestamp }: { at: Date }) {
  if (Number.isNaN(timestamp.getTime())) return null;
  return (
    <time className={styles.time} dateTime={timestamp.toISOString()}>
      {FORMAT.format(timestamp)}
    </time>
  );
});
