/*
 * Lists the routines that `useRoutines` keeps up to date, or an invitation where there are none.
 * `QueryView` decides between the two, and the same `add` button stands in both and opens
 * `ScheduleDialog`.
 */
import { CalendarClock, Plus } from 'lucide-react';
import { useState } from 'react';
import { Button, EmptyState, QueryView } from '../ui';
import { RoutineRow } from './routine-row';
import styles from './routines.module.css';
import { ScheduleDialog } from './schedule-dialog';
import { useRoutines } from './use-routines';

/** Everything that runs by itself: when, how it went last, and the ways to change that. */
export function RoutinesTab() {
  // The runs come newest first, so `find` in the list below gives each row the latest run of its
  // routine. Another order would show an old outcome.
  const query = useRoutines();
  // The dialog is mounted just while this is true, so its skill, day and time start afresh each
  // time. It is given the skill ids in use; routines without a skill add nothing to them.
  const [isScheduling, setIsScheduling] = useState(false);
  const add = (
    <Button size="sm" onClick={() => setIsScheduling(true)}>
      <Plus size={14} aria-hidden />
      Schedule a skill
    </Button>
  );
  return (
    <section className={styles.tab} aria-label="Scheduled" data-demo-tour="skills-scheduled">
      <QueryView
        query={query}
        isEmpty={({ routines }) => routines.length === 0}
        empty={
          <EmptyState
            icon={CalendarClock}
            title="Nothing runs on a schedule yet"
            text="Choose a skill and a time. Tindral then does the work by itself and tells you what it found."
          >
            {add}
          </EmptyState>
        }
      >
        {({ routines, runs }) => (
          <>
            <header className={styles.head}>
              <p>Tindral does these by itself while the application is open.</p>
              {add}
            </header>
            <ul className={styles.list}>
              {routines.map((routine) => (
                <RoutineRow
                  key={routine.id}
                  routine={routine}
                  run={runs.find(({ routineId }) => routineId === routine.id)}
                />
              ))}
            </ul>
          </>
        )}
      </QueryView>
      {isScheduling && (
        <ScheduleDialog
          taken={query.data?.routines.flatMap(({ skillId }) => skillId ?? []) ?? []}
          onClose={() => setIsScheduling(false)}
        />
      )}
    </section>
  );
}
