/*
 * Shows one activity item as a card with its name, its current text, its progress and some
 * buttons. The kind decides which parts and which actions appear. A press runs the action through
 * act; until it settles the card's buttons are disabled, and a failure shows as a banner on the
 * card.
 */
import { errorText } from '../../app/friendly-errors';
import { useTellingMutation } from '../../app/late-answers';
import { type ProjectAction, WorkGoesOn } from '../../chat';
import { Banner, Button, ProgressBar } from '../../ui';
import styles from './activity-sidebar.module.css';
import { type ActivityItem, useAct } from './use-activity';

const LONG_TEXT = 50;

interface Props {
  item: ActivityItem;
  kind: 'attention' | 'running' | 'paused';
  /**
   * Held by the parent, so the card only asks for a change through onExpand.
   */
  isExpanded: boolean;
  onExpand: (isExpanded: boolean) => void;
  onOpen: () => void;
}

/**
 * Label and action, in the order of the buttons. Pause is left out for a talk when the card
 * renders, so a running talk offers only Stop.
 */
const ACTIONS: Record<Props['kind'], readonly [label: string, action: ProjectAction][]> = {
  attention: [
    ['Retry', 'retry'],
    ['Dismiss', 'dismiss'],
  ],
  running: [
    ['Pause', 'pause'],
    ['Stop', 'stop'],
  ],
  paused: [
    ['Resume', 'resume'],
    ['Dismiss', 'dismiss'],
  ],
};

/**
 * Each text ends a sentence that begins with the item's name, as in: “Find leads” was not paused.
 * The Record type demands one for each ProjectAction, so a new action does not compile until it
 * has its text.
 */
const NOT_DONE: Record<ProjectAction, string> = {
  pause: 'was not paused',
  stop: 'was not stopped',
  retry: 'was not started again',
  resume: 'does not go on',
  dismiss: 'was not dismissed',
  delete: 'was not deleted',
};

/** One piece of work, and what can be done with it. */
export function ActivityCard({ item, kind, isExpanded, onExpand, onOpen }: Props) {
  const { conversationId, requestId, name, currentAction, progress, isTalk } = item;
  const act = useAct();
  const { mutate, isPending, error } = useTellingMutation({
    notDone: (action) => `“${name}” ${NOT_DONE[action]}.`,
    mutationFn: (action: ProjectAction) => act(item, action),
  });
  // Counts characters, not lines: a text of 50 shows without a link, one of 51 is marked as
  // clamped until the user opens it.
  const isLong = currentAction.length > LONG_TEXT;
  return (
    <article className={styles.card}>
      <h3>
        <button type="button" className={styles.name} onClick={onOpen}>
          {name}
        </button>
      </h3>
      {currentAction && <p data-clamped={isLong && !isExpanded}>{currentAction}</p>}
      {isLong && (
        <Button variant="link" size="sm" onClick={() => onExpand(!isExpanded)}>
          {isExpanded ? '← show less' : 'show more →'}
        </Button>
      )}
      {kind !== 'running' && requestId && (
        <WorkGoesOn conversationId={conversationId} requestId={requestId} />
      )}
      {kind === 'running' && progress && (
        <div className={styles.progress}>
          <ProgressBar value={(progress.current / progress.total) * 100} label={name} />
          {Math.round((progress.current / progress.total) * 100)}%
        </div>
      )}
      <footer>
        {ACTIONS[kind].map(([label, action]) =>
          isTalk && action === 'pause' ? null : (
            <Button
              key={action}
              size="sm"
              variant={action === 'retry' ? 'primary' : 'secondary'}
              aria-label={`${label} ${name}`}
              disabled={isPending}
              onClick={() => mutate(action)}
            >
              {label}
            </Button>
          ),
        )}
      </footer>
      {error && <Banner tone="error">{errorText(error)}</Banner>}
    </article>
  );
}
