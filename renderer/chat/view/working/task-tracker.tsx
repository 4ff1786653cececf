/*
 * Lists the starting and running tasks of conversations that are not open, under a header that
 * folds. `TaskTracker` picks the tasks, and `Tracker` holds the state shared by the rows: the
 * clock, the task whose stop awaits a second click, and the last error. Each `Task` derives its
 * look from that clock and hands its stop click back up, while opening a conversation is its own
 * affair.
 */
import { Check, ChevronDown, X } from 'lucide-react';
import { useState } from 'react';
import { useNow, usePassing } from '../../../app/timers';
import { counted } from '../../../app/words';
import { Banner, Button, LiveDot, ProgressBar } from '../../../ui';
import { useActiveConversationId, useChat, useWork, type Work } from '../../core';
import { focusComposer } from '../composer/focus-composer';
import { elapsed, percentOf, stateOf } from './task-state';
import styles from './task-tracker.module.css';

const CONFIRM_MS = 3_000;

/** What the agent is at in other conversations than the open one, with a way there and an end to it. */
export function TaskTracker() {
  const openId = useActiveConversationId();
  const tasks = useWork().filter(
    ({ status, conversationId }) =>
      (status === 'running' || status === 'starting') && conversationId !== openId,
  );
  // Without tasks `Tracker` is unmounted, so its open list, pending confirmation and error do not
  // outlast the last task.
  return tasks.length > 0 ? <Tracker tasks={tasks} /> : null;
}

/**
 * The header has one dot for all tasks: a single stale one turns it to warning, otherwise the
 * first task sets the tone.
 */
const TONES = { thinking: 'accent', active: 'success', stale: 'warning' } as const;

function Tracker({ tasks }: { tasks: readonly Work[] }) {
  const { projects } = useChat();
  const [isOpen, setIsOpen] = useState(false);
  // One id serves the whole list, so a first click on another task moves the confirmation there.
  const [confirming, setConfirming] = usePassing<string>(CONFIRM_MS);
  const [error, setError] = useState<string>();
  // One clock for all rows, so their states and elapsed times agree with the header within a
  // render.
  const now = useNow(1_000).getTime();
  const states = tasks.map((task) => stateOf(task, now));

  // The first click on a task only marks it, and a second one while the mark stands sends the
  // stop. Clicking A, B, A stops nothing, because B has replaced the mark of A.
  const stop = async (id: string) => {
    if (confirming !== id) {
      setConfirming(id);
      return;
    }
    // Cleared before the wait, so a further click during the request asks for confirmation again
    // instead of sending a second stop.
    setConfirming(undefined);
    const answer = await projects.act(id, 'stop');
    // A stop that succeeds also removes the message left by an earlier failure.
    setError(answer.success ? undefined : 'This could not be stopped. Please try again.');
  };
  return (
    <section className={styles.tracker} aria-label="Tasks in other conversations">
      <button
        type="button"
        className={styles.header}
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      >
        <LiveDot tone={TONES[states.includes('stale') ? 'stale' : states[0]!]} />
        {counted(tasks.length, 'task')} running
        {!isOpen && <span className={styles.first}>{tasks[0]?.name}</span>}
        <ChevronDown aria-hidden />
      </button>
      {isOpen && (
        <ul>
          {tasks.map((task) => (
            <Task
              key={task.id}
              task={task}
              now={now}
              isConfirming={confirming === task.id}
              onStop={() => void stop(task.id)}
            />
          ))}
        </ul>
      )}
      {error && <Banner tone="error">{error}</Banner>}
    </section>
  );
}

interface TaskProps {
  task: Work;
  now: number;
  isConfirming: boolean;
  onStop: () => void;
}

function Task({ task, now, isConfirming, onStop }: TaskProps) {
  const { conversations } = useChat();
  const state = stateOf(task, now);
  // Undefined when the task has no usable total, and then no bar is drawn; 0 still draws one.
  const percent = percentOf(task);
  // Serves as the tooltip and, with the task's name, as the accessible label, since the button
  // shows only an icon.
  const label = isConfirming ? 'Click again to confirm' : 'Stop';
  const open = () => {
    // Once this conversation is the open one, the filter in `TaskTracker` drops its tasks from the
    // list.
    conversations.switchTo(task.conversationId);
    focusComposer();
  };
  return (
    <li>
      <LiveDot tone={TONES[state]} />
      <div className={styles.task}>
        <p className={styles.name}>{task.name}</p>
        <p className={styles.action} data-state={state}>
          {state === 'stale' ? 'May be stuck...' : task.currentAction || 'Thinking...'}
        </p>
        {percent !== undefined && <ProgressBar value={percent} label={task.name} />}
      </div>
      <span className={styles.time}>{elapsed(now - task.startedAt.getTime())}</span>
      <Button size="sm" variant="ghost" onClick={open}>
        Open
      </Button>
      <Button
        size="sm"
        variant={isConfirming ? 'danger' : 'ghost'}
        aria-label={`${label}: ${task.name}`}
        title={label}
        onClick={onStop}
      >
        {isConfirming ? <Check size={14} aria-hidden /> : <X size={14} aria-hidden />}
      </Button>
    </li>
  );
}
