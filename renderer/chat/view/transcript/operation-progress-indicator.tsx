import { CircleAlert, CircleCheck } from 'lucide-react';
import { LiveDot, ProgressBar } from '../../../ui';
import { getLabel, type Job, useJobs } from '../../core';
import styles from './operation-progress-indicator.module.css';

/** Below this a bar would look empty: it shows that something goes on instead. */
const FIRST_PERCENT = 5;

/** The long jobs of the open conversation, under its latest reply. */
export function JobProgressList() {
  const jobs = useJobs();
  if (jobs.length === 0) return null;
  return (
    <div className={styles.jobs}>
      {jobs.map((job) => (
        <OperationProgressIndicator key={`${job.kind} ${job.id}`} job={job} />
      ))}
    </div>
  );
}

function OperationProgressIndicator({ job }: { job: Job }) {
  const { label, state } = getLabel(job);
  const isRunning = state === 'running';
  return (
    <div className={styles.job} data-state={state}>
      <p>
        {isRunning && <LiveDot className={styles.dot} />}
        {state === 'done' && <CircleCheck aria-hidden />}
        {state === 'partial' && <CircleAlert aria-hidden />}
        {label}
      </p>
      {isRunning && job.progress.completion < FIRST_PERCENT ? (
        <div className={styles.underWay} role="progressbar" aria-label={label} />
      ) : (
        <ProgressBar value={job.progress.completion} label={label} />
      )}
    </div>
  );
}
