/*
 * Draws the routines it is given as rows that fold open in place. The id of the open row is the
 * only state: a press sets it or clears it, so no more than one routine shows its details. Those
 * details pair the routine with the latest run that carries its id. The buttons there change
 * nothing themselves: two send the chat a plain sentence, and one switches the sidebar to the
 * routines.
 */
import { ChevronDown, CircleQuestionMark, Clock, Pencil, Play } from 'lucide-react';
import { useState } from 'react';
import type { Routine, RoutineRunResult } from '../../../bridge/routines';
import { formatScheduleLabel } from '../../../bridge/shared/schedule';
import { dateFormat } from '../../app/date-format';
import { useUI } from '../../app/ui-state';
import { Badge, Button } from '../../ui';
import styles from './dashboard-home.module.css';

interface Props {
  /**
   * Shown in the order given, neither sorted nor cut here. The type demands a `nextRun`, so it can
   * be formatted without a check.
   */
  routines: readonly (Routine & { nextRun: Date })[];
  /** The newest first. */
  runs: readonly RoutineRunResult[];
}

/** What runs next by itself. One of them shows more at a time. */
export function UpcomingCard({ routines, runs }: Props) {
  // An id and not a position, so the same routine stays open when the list changes its order.
  const [openId, setOpenId] = useState<string>();
  return (
    <section aria-labelledby="upcoming">
      <h2 id="upcoming">
        <Clock size={13} aria-hidden />
        Upcoming
      </h2>
      <ul className={styles.card}>
        {routines.map((routine) => {
          const isOpen = routine.id === openId;
          return (
            <li key={routine.id}>
              <button
                type="button"
                className={`${styles.press} ${styles.row}`}
                aria-label={`Expand ${routine.name} details`}
                aria-expanded={isOpen}
                onClick={() => setOpenId(isOpen ? undefined : routine.id)}
              >
                <span className={styles.name}>{routine.name}</span>
                <Badge>{formatScheduleLabel(routine.schedule)}</Badge>
                <ChevronDown aria-hidden />
              </button>
              {isOpen && (
                <Details
                  routine={routine}
                  lastRun={runs.find(({ routineId }) => routineId === routine.id)}
                />
              )}
            </li>
          );
        })}
      </ul>
    </section>
  );
}

/**
 * Gives hour and minute only, without the day, for the next run and the last one alike.
 */
const timeOfDay = dateFormat({ hour: 'numeric', minute: '2-digit' });

function Details({
  routine: { name, schedule, nextRun },
  lastRun,
}: {
  routine: Props['routines'][number];
  /**
   * The first match in a list that has the newest first, hence the latest run. Without one the
   * whole line is left out; a run without `completedAt` still says how it went, but gives no time.
   */
  lastRun: RoutineRunResult | undefined;
}) {
  const ui = useUI();
  const { sendMessage: ask } = ui;
  // The chat gets the routine's name and not its id, so the sentence has to make sense by itself.
  const explain = `What is the "${name}" scheduled job? Explain what it does, when it runs, and what I should expect from it.`;
  return (
    <div className={styles.details}>
      <p>
        {formatScheduleLabel(schedule)} · Next at {timeOfDay(nextRun)}
      </p>
      {lastRun && (
        <p data-tone={lastRun.success ? 'success' : 'error'}>
          Last run {lastRun.success ? 'succeeded' : 'failed'}
          {lastRun.completedAt && ` · ${timeOfDay(lastRun.completedAt)}`}
        </p>
      )}
      <footer>
        <Button size="sm" onClick={() => ask(`Run my ${name} now`)}>
          <Play size={13} aria-hidden />
          Run now
        </Button>
        <Button size="sm" variant="ghost" onClick={() => ui.setActiveSidebarItem('routines')}>
          <Pencil size={13} aria-hidden />
          Edit
        </Button>
        <Button size="sm" variant="ghost" onClick={() => ask(explain)}>
          <CircleQuestionMark size={13} aria-hidden />
          What is this?
        </Button>
      </footer>
    </div>
  );
}
