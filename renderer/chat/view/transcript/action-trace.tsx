/*
 * Folds out what the agent did for a reply: its searches, the sites it visited and its other
 * steps, as categorize sorted them. The header tells the state and, while folded, the number of
 * entries. Whether work still goes on is derived once in ActionTrace, and both the header and the
 * mark on the last step follow from it.
 */
import {
  Check,
  ChevronDown,
  CircleAlert,
  CircleCheck,
  CircleStop,
  Globe,
  Search,
  X,
} from 'lucide-react';
import { useState } from 'react';
import { counted } from '../../../app/words';
import { LiveDot } from '../../../ui';
import { type AgentMessage, type ToolCallRecord, useHasOpenJob } from '../../core';
import styles from './action-trace.module.css';
import { categorize } from './categorize';

const MAX_URLS = 4;
const MAX_QUERY = 40;

interface Props {
  toolCalls: readonly ToolCallRecord[];
  status: AgentMessage['status'];
  isLatest: boolean;
  /** It ended before its work did. */
  isStopped?: boolean;
}

/** What the agent did for a reply. */
export function ActionTrace({ toolCalls, status, isLatest, isStopped = false }: Props) {
  const hasOpenJob = useHasOpenJob();
  // Only the first render reads isLatest here: an open trace stays open when a newer reply
  // follows, until the user folds it.
  const [isOpen, setIsOpen] = useState(isLatest);
  const { searches, sites, steps } = categorize(toolCalls);
  // Counts what is left after merging: two searches, five sites and one step give 8, though the
  // fifth site is only told as +1 more.
  const count = searches.length + sites.length + steps.length;
  // The hooks have to stay above this return, as React needs them in the same order on each
  // render.
  if (count === 0) return null;
  // A search that the reply has begun goes on after it.
  const isLive = isLatest && (status === 'progress' || hasOpenJob);

  return (
    <div className={styles.trace}>
      <button
        type="button"
        className={styles.header}
        aria-label={`${isOpen ? 'Collapse' : 'Expand'} action trace`}
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      >
        <State isLive={isLive} isError={status === 'error'} isStopped={isStopped} />
        {!isOpen && <span className={styles.count}>· {counted(count, 'step')}</span>}
        <ChevronDown className={styles.chevron} aria-hidden />
      </button>
      {isOpen && searches.length > 0 && (
        <div className={styles.pills}>
          {searches.map(({ query }) => (
            <SearchPill key={query} query={query} />
          ))}
        </div>
      )}
      {isOpen && sites.length > 0 && (
        <div className={styles.pills}>
          {sites.slice(0, MAX_URLS).map(({ hostname }) => (
            <span key={hostname} className={styles.pill}>
              <Globe aria-hidden />
              <span>{hostname}</span>
            </span>
          ))}
          {sites.length > MAX_URLS && (
            <span className={styles.pill} data-faint>
              +{sites.length - MAX_URLS} more
            </span>
          )}
        </div>
      )}
      {isOpen && steps.length > 0 && (
        <ol className={styles.steps}>
          {steps.map(({ label, hasFailed }, index) => (
            <StepItem
              // biome-ignore lint/suspicious/noArrayIndexKey: steps only ever follow at the end
              key={index}
              label={label}
              completed={!isLive || index < steps.length - 1}
              hasFailed={hasFailed}
            />
          ))}
        </ol>
      )}
    </div>
  );
}

/**
 * Live goes before error, and error before stopped: the latest reply reads Working... even after
 * an error while a job is open.
 */
function State({
  isLive,
  isError,
  isStopped,
}: {
  isLive: boolean;
  isError: boolean;
  isStopped: boolean;
}) {
  if (isLive) {
    return (
      <>
        <LiveDot className={styles.dot} />
        Working...
      </>
    );
  }
  if (isError) {
    return (
      <span className={styles.error}>
        <CircleAlert aria-hidden />
        Error
      </span>
    );
  }
  return isStopped ? (
    <>
      <CircleStop aria-hidden />
      Stopped
    </>
  ) : (
    <>
      <CircleCheck className={styles.done} aria-hidden />
      Done
    </>
  );
}

function SearchPill({ query }: { query: string }) {
  // A query of 45 characters is cut to 40 plus three dots, one of 40 stays whole. The title keeps
  // the full text.
  const text = query.length > MAX_QUERY ? `${query.slice(0, MAX_QUERY)}...` : query;
  return (
    <span className={styles.pill} title={query}>
      <Search aria-hidden />
      <span>{text}</span>
    </span>
  );
}

function StepItem({
  label,
  completed,
  hasFailed,
}: {
  label: string;
  /**
   * False only for the last step of a live trace: of three steps, the first two get the check and
   * the third the dot.
   */
  completed: boolean;
  hasFailed: boolean;
}) {
  const state = completed ? <Check aria-hidden /> : <LiveDot className={styles.dot} />;
  // React would write a plain false out as the text "false"; undefined leaves data-failed off
  // altogether. A failed step shows the cross even if it isn't completed.
  return (
    <li data-completed={completed} data-failed={hasFailed || undefined}>
      {hasFailed ? <X role="img" aria-label="Failed" /> : state}
      {label}
    </li>
  );
}
