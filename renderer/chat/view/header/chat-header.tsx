/*
 * Renders the bar over a conversation: a title that opens the menu of conversations, a dot for the
 * agent's work, a button for a new conversation and the notification bell. Tasks, active id and
 * running ids are read from core hooks, and the menu is filtered and sorted from them on each
 * render. Switching or creating goes through `conversations`, followed by a request for the
 * composer's focus. The work dot reads its own hooks and doesn't depend on which task is open.
 */
import { ChevronDown, SquarePen } from 'lucide-react';
import { IconButton, Menu, MenuItem } from '../../../ui';
import {
  type ConversationTask,
  useActiveTaskId,
  useChat,
  useConnection,
  useRunningTasks,
  useTasks,
  useWork,
} from '../../core';
import { focusComposer } from '../composer/focus-composer';
import styles from './chat-header.module.css';
import { NotificationBell } from './notification-bell';

/** Which conversation is open, and the way to the others. */
export function ChatHeader() {
  const { conversations } = useChat();
  const tasks = useTasks();
  const activeTaskId = useActiveTaskId();
  const running = useRunningTasks();
  const active = tasks.find(({ id }) => id === activeTaskId);
  const others = tasks.filter(({ id }) => id !== activeTaskId);
  const begin = () => {
    conversations.createTask();
    focusComposer();
  };
  // The open task is kept even without content, so that the menu has a current entry. Other tasks
  // need a message or an unread mark.
  const listed = recentFirst(tasks.filter((task) => task === active || hasContent(task)));

  return (
    <header className={styles.header}>
      <Menu
        align="start"
        trigger={
          <button
            type="button"
            className={styles.title}
            aria-label={`${active?.name ?? ''} – conversations`}
          >
            <WorkDot />
            <span className={styles.current}>{active?.name}</span>
            {others.some(({ hasUnread }) => hasUnread) && (
              <span className={styles.dot} role="img" aria-label="New replies elsewhere" />
            )}
            <ChevronDown aria-hidden />
          </button>
        }
      >
        {listed.map((task) => (
          <MenuItem
            key={task.id}
            isCurrent={task === active}
            onSelect={() => {
              conversations.switchTask(task.id);
              focusComposer();
            }}
          >
            <span className={styles.name}>{task.name}</span>
            <span className={styles.note}>{noteOn(task, running.has(task.id))}</span>
          </MenuItem>
        ))}
      </Menu>
      <div className={styles.actions}>
        <IconButton label="New conversation" onClick={begin}>
          <SquarePen aria-hidden />
        </IconButton>
        <NotificationBell />
      </div>
    </header>
  );
}

/** Whether the agent is at work somewhere, or something there went wrong. */
function WorkDot() {
  const work = useWork();
  const isConnected = useConnection().status === 'connected';
  // True if at least one piece of work has one of the given states; with no work at all it is
  // false.
  const has = (...states: string[]) => work.some(({ status }) => states.includes(status));
  const needsUser = has('needs_attention');
  // Without a connection the dot is hidden, whatever the work list still says.
  if (!isConnected || !(needsUser || has('running', 'starting'))) return null;
  // Attention outranks activity: with one piece "running" and another "needs_attention", the dot
  // warns and its label speaks of attention.
  const label = needsUser ? 'Something needs your attention' : 'At work';
  return (
    <span
      className={styles.work}
      data-warns={needsUser || undefined}
      role="img"
      aria-label={label}
    />
  );
}

/** Unread without a message: one was refused, and its text waits to be taken up again. */
export const hasContent = ({ messageCount, hasUnread }: ConversationTask) =>
  messageCount > 0 || hasUnread;

export function recentFirst(tasks: readonly ConversationTask[]): ConversationTask[] {
  // `b` is compared with `a` to put the latest first: a last use of "2024-05-02" comes before
  // "2024-05-01". The comparison is by string, so the stamps must share one sortable form. The
  // given list isn't changed.
  return tasks.toSorted((a, b) => lastUse(b).localeCompare(lastUse(a)));
}

/**
 * Falls back to the creation time, so a task without messages still has a place in the order.
 */
const lastUse = ({ lastMessageAt, createdAt }: ConversationTask) => lastMessageAt ?? createdAt;

function noteOn(task: ConversationTask, isRunning: boolean): string {
  // A running task shows "Working..." even if it also has an unread reply; with neither, the note
  // is empty.
  if (isRunning) return 'Working...';
  return task.hasUnread ? 'New reply' : '';
}
