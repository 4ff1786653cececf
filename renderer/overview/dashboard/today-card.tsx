/*
 * Lists the routine runs and the agent's actions that it is given, runs first, as rows that can be
 * clicked. A click sends the agent a question about that row, worded for a run by whether it
 * succeeded. The card keeps no state and doesn't check the day itself; the caller passes in what
 * belongs to today.
 */
import { Check } from 'lucide-react';
import type { RoutineRunResult } from '../../../bridge/routines';
import { timeAgo } from '../../app/relative-time';
import { useUI } from '../../app/ui-state';
import type { ActionHistoryEntry } from '../../chat';
import { Badge } from '../../ui';
import styles from './dashboard-home.module.css';

/**
 * Limits the actions, not the runs: two runs and five actions make five rows.
 */
const SHOWN_ACTIONS = 3;

interface Props {
  runs: readonly RoutineRunResult[];
  actions: readonly ActionHistoryEntry[];
}

/** What has been done today. A click asks the agent about it. */
export function TodayCard({ runs, actions }: Props) {
  const { sendMessage: ask } = useUI();
  // With nothing done, the heading goes too. The hook above must stay ahead of this return so that
  // it runs on each render.
  if (runs.length + actions.length === 0) return null;
  // A routine may run more than once a day, so a row's key joins its id with the start time.
  return (
    <section aria-labelledby="today">
      <h2 id="today">
        <Check size={13} aria-hidden data-tone="success" />
        Today
      </h2>
      <ul className={styles.card}>
        {runs.map(({ routineId, routineName, startedAt, success }) => (
          <li key={`${routineId} ${startedAt.getTime()}`}>
            <button
              type="button"
              className={`${styles.press} ${styles.row}`}
              aria-label={`Ask about ${routineName} job`}
              onClick={() => ask(questionAbout(routineName, success))}
            >
              <span className={styles.name}>{routineName}</span>
              <Badge tone={success ? 'success' : 'error'}>{success ? 'done' : 'failed'}</Badge>
            </button>
          </li>
        ))}
        {actions.slice(0, SHOWN_ACTIONS).map(({ description, timestamp }) => (
          <li key={`${description} ${timestamp}`}>
            <button
              type="button"
              className={`${styles.press} ${styles.row}`}
              aria-label={`Ask about ${description}`}
              onClick={() => ask(`Tell me more about this: "${description}"`)}
            >
              <span className={styles.name}>{description}</span>
              <small>{timeAgo(new Date(timestamp).toISOString())}</small>
            </button>
          </li>
        ))}
      </ul>
    </section>
  );
}

function questionAbout(name: string, isDone: boolean): string {
  // The same flag picks the row's badge, so a run marked "failed" asks what went wrong, and one
  // marked "done" asks what it accomplished.
  const question = isDone
    ? 'what did it accomplish?'
    : 'it failed -- what went wrong and how do I fix it?';
  return `Tell me about the "${name}" job that ran today -- ${question}`;
}
