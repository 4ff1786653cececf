/*
 * Renders a bar whose title opens a menu of conversations and whose icon button starts a new one.
 * The tasks, the active id and the ids at work come from core hooks, and the menu's entries are
 * derived from them on each render: filtered, then sorted by last use. Choosing or creating goes
 * through `conversations` first and asks for the composer's focus second.
 */
import { ChevronDown, SquarePen } from 'lucide-react';
import { IconButton, Menu, MenuItem } from '../../ui';
import {
  type ConversationTask,
  useActiveTaskId,
  useChat,
  useRunningTasks,
  useTasks,
} from '../core';
import styles from './chat-header.module.css';
import { focusComposer } from './composer/focus-composer';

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
  // The open task stays listed even while it has no content, so that the menu can mark it as
  // current; other empty tasks are left out.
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
            <span>{active?.name}</span>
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
      <IconButton label="New conversation" onClick={begin}>
        <SquarePen aria-hidden />
      </IconButton>
    </header>
  );
}

/** Unread without a message: one was refused, and its text waits to be taken up again. */
export const hasContent = ({ messageCount, hasUnread }: ConversationTask) =>
  messageCount > 0 || hasUnread;

export function recentFirst(tasks: readonly ConversationTask[]): ConversationTask[] {
  // Sorts into a new array, so the list from the hook stays untouched. The stamps are compared as
  // strings, which gives order in time only while they share a sortable form such as ISO 8601 in
  // one time zone.
  return tasks.toSorted((a, b) => lastUse(b).localeCompare(lastUse(a)));
}

/**
 * A task without a message yet is placed by when it was created.
 */
const lastUse = ({ lastMessageAt, createdAt }: ConversationTask) => lastMessageAt ?? createdAt;

function noteOn(task: ConversationTask, isRunning: boolean): string {
  // Work outranks an unread reply: a task with both reads "Working...".
  if (isRunning) return 'Working...';
  return task.hasUnread ? 'New reply' : '';
}
