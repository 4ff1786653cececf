/*
 * Shows one routine with its switch, its last run and the ways to run or remove it. The three
 * actions are separate mutations over `window.api.cron`; `accepted` turns a refusal into an error,
 * and `notDone` words what remains true then. The row changes no routine data itself: what it
 * shows comes in through `routine` and `run`, so new values have to arrive from the parent.
 * `LastRun` leads on to the conversation that `conversationOf` derives from the routine's id.
 */
import { formatRelative } from 'date-fns';
import { Play, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { conversationOf, type Routine, type RoutineRunResult } from '../../bridge/routines';
import { formatScheduleLabel } from '../../bridge/shared/schedule';
import { accepted } from '../app/answers';
import { errorText } from '../app/friendly-errors';
import { useTellingMutation } from '../app/late-answers';
import { useUI } from '../app/ui-state';
import { useChat, useConversations, useRunningConversations } from '../chat';
import { Banner, Button, ConfirmDialog, IconButton, SwitchRow } from '../ui';
import styles from './routines.module.css';

interface Props {
  routine: Routine;
  /** Its latest finished run since the application started. */
  run: RoutineRunResult | undefined;
}

export function RoutineRow({ routine, run }: Props) {
  const { id, name, enabled, nextRun, schedule } = routine;
  const { cron } = window.api;
  const [isAsking, setIsAsking] = useState(false);
  // `isOn` is the state asked for, so the message names the opposite: a failed switching on says
  // "is still off". While it is pending, the switch below shows `!enabled`, the state to come, and
  // afterwards it follows `enabled` again.
  const toggle = useTellingMutation({
    mutationFn: (isOn: boolean) => accepted(cron.setEnabled(id, isOn)),
    notDone: (isOn) => `“${name}” is still ${isOn ? 'off' : 'on'}.`,
  });
  // Two things can fail here: the call may be refused, which `accepted` throws, or the call
  // succeeds and the run inside it reports its own failure. Without the second check a failed run
  // would look like a success.
  const start = useTellingMutation({
    notDone: () => `“${name}” did not run to its end.`,
    mutationFn: async () => {
      const { result } = await accepted(cron.runNow(id));
      if (!result.success) throw new Error(result.error);
    },
  });
  // A routine that belongs to a skill is taken off by the skill's id, any other by its own.
  // Success doesn't reset `isAsking`; the dialog goes with the row, once the parent's list comes
  // without this routine.
  const remove = useTellingMutation({
    notDone: () => `“${name}” is still on the schedule.`,
    mutationFn: () =>
      accepted(routine.skillId ? cron.syncSkillUnsave(routine.skillId) : cron.delete(id)),
  });
  // The running conversations also cover a run that was not started with this button. The pending
  // mutation covers the time in which the conversation isn't reported as running.
  const isWorking = useRunningConversations().has(conversationOf(id)) || start.isPending;
  // An error of `remove` is left out, because the dialog that asked shows it.
  const error = start.error ?? toggle.error;

  return (
    <li className={styles.routine}>
      <SwitchRow
        label={name}
        hint={`${formatScheduleLabel(schedule)} · ${nextRun ? `next run ${formatRelative(nextRun, new Date())}` : 'off'}`}
        checked={toggle.isPending ? !enabled : enabled}
        onChange={toggle.mutate}
      />
      <footer className={styles.foot}>
        <LastRun routine={routine} run={run} isWorking={isWorking} />
        <Button
          size="sm"
          variant="ghost"
          aria-label={`Run ${name} now`}
          busy={isWorking && 'Running...'}
          onClick={() => start.mutate()}
        >
          <Play size={13} aria-hidden />
          Run now
        </Button>
        <IconButton label={`Remove ${name}`} onClick={() => setIsAsking(true)}>
          <Trash2 />
        </IconButton>
      </footer>
      {error && <Banner tone="error">{errorText(error)}</Banner>}
      <ConfirmDialog
        open={isAsking}
        title={`Remove “${name}” from the schedule?`}
        confirmLabel="Remove"
        danger
        busy={remove.isPending && 'Removing...'}
        error={remove.error && errorText(remove.error)}
        onConfirm={() => remove.mutate()}
        onCancel={() => setIsAsking(false)}
      >
        It won't run again. What it told you so far stays in its conversation
        {routine.skillId && ', and the skill itself stays, too'}.
      </ConfirmDialog>
    </li>
  );
}

/** How the last run went, and the way to what it had to say. */
function LastRun({ routine, run, isWorking }: Props & { isWorking: boolean }) {
  const ui = useUI();
  const { conversations } = useChat();
  const conversationId = conversationOf(routine.id);
  // Undefined as long as the routine has no conversation; then there is nothing to open and the
  // button stays away.
  const conversation = useConversations().find(({ id }) => id === conversationId);
  const open = () => {
    conversations.switchTo(conversationId);
    ui.setActiveSidebarItem('chat');
  };
  return (
    <p className={styles.last} data-failed={!isWorking && run?.success === false}>
      <span>{isWorking ? 'Working...' : describeRun(routine, run)}</span>
      {conversation && (isWorking || conversation.messageCount > 0) && (
        <Button variant="link" size="sm" aria-label={`Open ${routine.name}`} onClick={open}>
          {conversation.hasUnread && !isWorking ? 'Read what is new' : 'Open'}
        </Button>
      )}
    </p>
  );
}

/**
 * A finished run comes first, because it alone knows how it went. `lastRun` gives just a time, so
 * without a run the text is a neutral "Last run …", and with neither it is "Has not run yet".
 */
function describeRun({ lastRun }: Routine, run: RoutineRunResult | undefined): string {
  const at = (time: Date) => formatRelative(time, new Date());
  if (run?.completedAt) return `${run.success ? 'Done' : 'Not finished'} ${at(run.completedAt)}`;
  return lastRun ? `Last run ${at(lastRun)}` : 'Has not run yet';
}
