/*
 * Shows the start-up window and, when an update has been downloaded, sets off the restart that
 * installs it. The caller passes the update's state in, and its phase alone picks the texts and
 * the kind of progress bar; without a state the screen reads as an ordinary start. Once the phase
 * is "ready", a timed restart begins, and its failure comes back as a flag that swaps the subtitle
 * for instructions to quit by hand. The hints turn on their own, independent of the update.
 */
import { type CSSProperties, type ReactNode, useEffect, useRef, useState } from 'react';
import type { UpdateStartupStatus } from '../../../bridge/updates';
import { DragStrip } from '../../ui/drag-strip';
import { tindralBird } from '../brand';
import { useBirdIsShown, useEntrance } from './entrance';
import { FIRST_HINT, rotateHints } from './hint-rotation';
import { CATEGORY_COLOURS, HINTS, shuffleArray } from './hints';
import styles from './loading-screen.module.css';
import { restartForUpdate } from './update-restart';

interface Props {
  updateState?: UpdateStartupStatus;
  /** What holds the start up, in a sentence for the user. */
  notice?: string;
  /** What can be done about it. */
  actions?: ReactNode;
}

/** Fills the window while the application starts or applies an update. Always in the light set. */
export function LoadingScreen({ updateState, notice, actions }: Props) {
  // A missing state compares as false here, so no restart is planned during an ordinary start.
  const stuck = useRestart(updateState?.phase === 'ready');
  const entered = useEntrance();
  const birdIsShown = useBirdIsShown();
  const { title, subtitle } = texts(updateState, stuck);

  return (
    <main
      className={styles.screen}
      data-palette="light"
      style={{ '--entered': `${entered}ms` } as CSSProperties}
    >
      <DragStrip />
      <div className={styles.column}>
        <div className={styles.logo} data-shown={birdIsShown}>
          <img src={tindralBird} alt="Tindral" />
        </div>
        <h1 className={styles.title}>{title}</h1>
        <p className={styles.subtitle}>{subtitle}</p>
        <ProgressBar updateState={updateState} />
        <RotatingHint />
      </div>
      <div className={styles.notice}>
        <p role="status">{notice}</p>
        {notice && actions && <footer>{actions}</footer>}
      </div>
    </main>
  );
}

function texts(updateState: UpdateStartupStatus | undefined, stuck: boolean) {
  switch (updateState?.phase) {
    case 'downloading': {
      // A download that hasn't reported a figure yet reads as 0%, and 41.6 reads as 42%.
      const percent = `${Math.round(updateState.percent ?? 0)}%`;
      return {
        title: 'An update is available',
        subtitle: updateState.version
          ? `Updating to v${updateState.version}... ${percent}`
          : `Downloading update... ${percent}`,
      };
    }
    case 'ready':
      return stuck
        ? {
            title: 'Almost there',
            subtitle:
              "Auto-restart didn't complete. Please quit Tindral manually (⌘Q) — the update will install on next launch.",
          }
        : { title: 'Finishing up...', subtitle: 'Restarting...' };
    default:
      return { title: 'Setting things up', subtitle: 'This usually takes a few seconds' };
  }
}

function ProgressBar({ updateState }: { updateState?: UpdateStartupStatus }) {
  const phase = updateState?.phase;
  // In other phases there is no figure to give: `aria-valuenow` is then left out, which marks the
  // progress as indeterminate, and the sweep replaces the fill.
  const measured = phase === 'downloading' || phase === 'ready';
  // Kept within 0 to 100 because it becomes a CSS width: 104 fills the bar exactly, and a missing
  // figure gives an empty one.
  const percent = Math.min(100, Math.max(0, updateState?.percent ?? 0));
  return (
    <div
      className={styles.bar}
      role="progressbar"
      aria-label="Progress"
      aria-valuenow={measured ? Math.round(percent) : undefined}
    >
      {measured ? (
        <div className={styles.fill} style={{ width: `${percent}%` }} />
      ) : (
        <div className={styles.sweep} />
      )}
    </div>
  );
}

function RotatingHint() {
  // Shuffled in the state's initialiser, so once for each mounting. Shuffling while drawing would
  // put another hint under the same index at every redraw.
  const [hints] = useState(() => shuffleArray(HINTS));
  const [view, setView] = useState(FIRST_HINT);
  // The state has no setter, so `hints` stays the same array and a redraw doesn't start the
  // rotation over. What `rotateHints` returns serves as the effect's cleanup.
  useEffect(() => rotateHints(hints.length, setView), [hints]);

  const hint = hints[view.index]!;
  const colour = { '--category': `var(--${CATEGORY_COLOURS[hint.category]})` } as CSSProperties;
  return (
    <div className={styles.hint} data-motion={view.motion}>
      <span className={styles.category} style={colour}>
        {hint.category}
      </span>
      <strong className={styles.hintTitle}>{hint.title}</strong>
      <p className={styles.description}>{hint.description}</p>
    </div>
  );
}

/** Restarts once, the first time an update is ready; true when that got stuck. */
function useRestart(ready: boolean): boolean {
  const [stuck, setStuck] = useState(false);
  // A ref, since it has to outlast runs of the effect without causing a redraw.
  const attempted = useRef(false);
  useEffect(() => {
    if (!ready || attempted.current) return;
    // Set before the timers start, so that `ready` turning false and true again doesn't begin a
    // second restart.
    attempted.current = true;
    // The returned function is the effect's cleanup: leaving the screen within the first 1.5
    // seconds calls the restart off, and a later failure no longer sets the state.
    return restartForUpdate(
      () => window.api.updater.quitAndInstall(),
      () => setStuck(true),
    );
  }, [ready]);
  return stuck;
}
