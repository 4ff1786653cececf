/*
 * Shows the hour and minute of a date, with the full timestamp for machines.
 */
import { memo } from 'react';
import { dateFormat } from '../../../app/date-format';
import styles from './message-block.module.css';

const timeOfDay = dateFormat({ hour: '2-digit', minute: '2-digit' });

export const Time = memo(function Time({ at: timestamp }: { at: Date }) {
  // An invalid date must leave here, since `toISOString` throws a RangeError on it.
  if (Number.isNaN(timestamp.getTime())) return null;
  return (
    <time className={styles.time} dateTime={timestamp.toISOString()}>
      {timeOfDay(timestamp)}
    </time>
  );
});
