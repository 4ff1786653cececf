/*
 * Draws one calendar entry as a row with its status, duration, progress and start time. The row is
 * a button that asks the parent to open or close it, and the parent passes the answer back in
 * isExpanded. Opened, it adds the latest activities and a button that leads to the chat.
 */
import { dateFormat } from '../../app/date-format';
import { Button, ProgressBar } from '../../ui';
import styles from './activity-calendar.module.css';
import { durationOf, type TaskEntry } from './calendar-entries';

const SHOWN_ACTIVITIES = 5;

/**
 * The label is read by the user, the tone goes into data-tone. The Record type makes a new status
 * fail to compile until it has both.
 */
const STATUS: Record<TaskEntry['status'], [label: string, tone: string]> = {
  running: ['Running', 'success'],
  starting: ['Starting', 'success'],
  completed: ['Done', 'accent'],
  paused: ['Paused', 'warning'],
  waiting: ['Waiting', 'warning'],
  failed: ['Failed', 'error'],
  needs_attention: ['Needs attention', 'error'],
};

const timeOfDay = dateFormat({
  hour: 'numeric',
  minute: '2-digit',
  hour12: true,
});

interface Props {
  entry: TaskEntry;
  isExpanded: boolean;
  onExpand: (isExpanded: boolean) => void;
  onShow: () => void;
}

/** One line of the calendar; opened, it tells what happened last and leads there. */
export function CalendarEntry({ entry, isExpanded, onExpand, onShow }: Props) {
  const { name, status, progress, currentAction, startedAt } = entry;
  const [label, tone] = STATUS[status];
  // Stays undefined without progress, while 0 of 4 gives 0. The checks below therefore compare
  // with undefined, so that 0% still shows.
  const percent = progress && (progress.current / progress.total) * 100;
  // The bar and the current action appear only while this holds; the percentage in the small text
  // shows for other statuses too.
  const isRunning = status === 'running';
  return (
    <li>
      <button
        type="button"
        className={styles.entry}
        aria-expanded={isExpanded}
        onClick={() => onExpand(!isExpanded)}
      >
        <i data-tone={tone} data-glows={isRunning} />
        <span>
          <strong>{name}</strong>
          <small>
            <span data-tone={tone}>{label}</span> · {durationOf(entry, new Date())}
            {percent !== undefined && ` · ${Math.round(percent)}%`}
          </small>
          {isRunning && currentAction && <small>{currentAction}</small>}
        </span>
        <time dateTime={startedAt.toISOString()}>{timeOfDay(startedAt)}</time>
      </button>
      {isRunning && percent !== undefined && <ProgressBar value={percent} label={name} />}
      {isExpanded && <Details entry={entry} onShow={onShow} />}
    </li>
  );
}

function Details({ entry: { activities }, onShow }: Pick<Props, 'entry' | 'onShow'>) {
  // With 8 activities the last 5 are listed, in their given order, and 3 are counted as more. With
  // 5 or fewer this is not above 0, and the note is left out.
  const more = activities.length - SHOWN_ACTIVITIES;
  return (
    <div className={styles.details}>
      {activities.slice(-SHOWN_ACTIVITIES).map(({ id, type, content, timestamp }) => (
        <p key={id}>
          <i data-tone={type === 'error' ? 'error' : undefined} />
          <span>{content}</span>
          <time>{timeOfDay(timestamp)}</time>
        </p>
      ))}
      {more > 0 && <small>+{more} more activities</small>}
      <Button size="sm" className={styles.show} onClick={onShow}>
        Show in chat
      </Button>
    </div>
  );
}
