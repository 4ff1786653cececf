/*
 * Shows the state of the routines as a row of buttons, or a single button that leads to the
 * routines page as long as none has run. The buttons in the row don't navigate: each sends the
 * agent a question about the figure that it shows.
 */
import { Check, ChevronRight, Clock } from 'lucide-react';
import type { Routine } from '../../../bridge/routines';
import { useUI } from '../../app/ui-state';
import { counted } from '../../app/words';
import styles from './dashboard-home.module.css';

interface Props {
  /** Missing until one has run. */
  routines: readonly Routine[] | undefined;
  isRunning: boolean;
  /**
   * Runs and other actions of the day together; at zero its button is left out.
   */
  doneToday: number;
}

/** How the routines stand, in a few words, or the way to the first one. */
export function RoutinesSummary({ routines, isRunning, doneToday }: Props) {
  const ui = useUI();
  const { sendMessage: ask } = ui;
  // Tests for undefined, not for an empty list: with an empty list the row is shown, with zero
  // routines.
  if (!routines) {
    return (
      <button
        type="button"
        className={`${styles.press} ${styles.setUp}`}
        onClick={() => ui.setActiveSidebarItem('routines')}
      >
        <Clock aria-hidden />
        <span>
          <strong>Set up a routine</strong>
          <small>Automate recurring tasks like email digests, outreach, or reports</small>
        </span>
        <ChevronRight aria-hidden />
      </button>
    );
  }
  // Counts enabled routines, while the last button counts them all: three routines with one
  // disabled read as two active jobs and three routines.
  const active = routines.filter(({ enabled }) => enabled).length;
  return (
    <div className={styles.summary}>
      <button
        type="button"
        className={styles.press}
        onClick={() => ask('Show me the status of all my cron jobs')}
      >
        <i data-on={isRunning} />
        {isRunning ? `${counted(active, 'job')} active` : 'Jobs paused'}
      </button>
      {doneToday > 0 && (
        <button
          type="button"
          className={styles.press}
          onClick={() => ask('What tasks completed today? Give me a summary.')}
        >
          <Check aria-hidden data-tone="success" />
          {doneToday} today
        </button>
      )}
      <button
        type="button"
        className={styles.press}
        onClick={() => ask('List all my scheduled routines and when they run next')}
      >
        <Clock aria-hidden />
        {counted(routines.length, 'routine')}
      </button>
    </div>
  );
}
