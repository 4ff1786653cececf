import { differenceInCalendarDays } from 'date-fns';
import { ChevronLeft, ChevronRight } from 'lucide-react';
import { Button, IconButton } from '../../ui';
import styles from './stepper.module.css';

/** How many days around today a calendar view has events for. */
export const DAYS_AROUND = 30;

interface Props {
  unit: 'day' | 'week' | 'month';
  /** What is on show: its name, its first and its last day. */
  title: string;
  from: Date;
  to: Date;
  now: Date;
  /** Counted from what holds today. */
  offset: number;
  onChange: (offset: number) => void;
}

/** The head of a calendar view: what it shows, and the way to what comes before and after. */
export function Stepper({ unit, title, from, to, now, offset, onChange }: Props) {
  const isBeyondEvents =
    differenceInCalendarDays(to, now) > DAYS_AROUND ||
    differenceInCalendarDays(now, from) > DAYS_AROUND;
  return (
    <>
      <div className={styles.stepper}>
        <IconButton label={`Previous ${unit}`} onClick={() => onChange(offset - 1)}>
          <ChevronLeft />
        </IconButton>
        <h2 aria-live="polite">{title}</h2>
        {offset !== 0 && (
          <Button size="sm" onClick={() => onChange(0)}>
            Today
          </Button>
        )}
        <IconButton label={`Next ${unit}`} onClick={() => onChange(offset + 1)}>
          <ChevronRight />
        </IconButton>
      </div>
      {isBeyondEvents && (
        <p className={styles.note}>
          Events are shown for {DAYS_AROUND} days before and after today.
        </p>
      )}
    </>
  );
}
