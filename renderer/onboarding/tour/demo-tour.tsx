/*
 * Walks the user through DEMO_TOUR_STEPS from one index held in state. A new index switches the
 * main view in an effect; useTarget then waits for that view to settle, measures the target and
 * lets the card appear. Card buttons, the card's own timer and the keys all move the tour through
 * next, back and end.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { createPortal } from 'react-dom';
import { useUI } from '../../app/ui-state';
import styles from './demo-tour.module.css';
import { StepCard } from './step-card';
import { getTargetRect, settleMs } from './tour-layout';
import { type Box, DEMO_TOUR_STEPS, DISMISS, type TourStep } from './tour-steps';
import { WelcomeHero } from './welcome-hero';

interface Props {
  /** Told of what each step points at. */
  onStep: (target: string | undefined) => void;
  onStop: () => void;
}

/** Leads through the main view, which can't be used meanwhile. */
export function DemoTour({ onStep, onStop }: Props) {
  const ui = useUI();
  const [{ index, isForward }, setPlace] = useState({ index: 0, isForward: true });
  const step = DEMO_TOUR_STEPS[index]!;
  const { isReady, rect } = useTarget(index);
  // As an effect event it reads the current onStep and ui, so the view is switched when the step
  // changes and not when those two do.
  const showStep = useEffectEvent(({ target, navigateTo, navigateToSkillsTab }: TourStep) => {
    onStep(target);
    ui.setActiveSidebarItem(navigateTo ?? 'chat');
    if (navigateTo === 'accounts') ui.setAccountsSubTab('entities');
    if (navigateToSkillsTab) ui.setSkillsTab(navigateToSkillsTab);
  });
  useEffect(() => showStep(step), [step]);

  // Without a prompt the user lands at home; with one the view stays where it is, so the answer
  // can be seen. Skip wraps this call, since a click event passed on would be taken for a prompt.
  const end = (prompt = DISMISS) => {
    onStop();
    if (prompt === DISMISS) ui.setActiveSidebarItem('home');
    else ui.sendMessage(prompt);
  };
  const next = () => {
    if (index === DEMO_TOUR_STEPS.length - 1) end();
    else setPlace({ index: index + 1, isForward: true });
  };
  const back = () => setPlace({ index: Math.max(0, index - 1), isForward: false });
  useTourKeys({ Escape: () => end(), Enter: next, ArrowRight: next, ArrowLeft: back });

  const Card = step.id === 'welcome' ? WelcomeHero : StepCard;
  return createPortal(
    <div className={styles.tour}>
      <Spotlight rect={rect} />
      {isReady && (
        <Card
          key={step.id}
          {...{ step, index, isForward, rect }}
          onNext={next}
          onBack={back}
          onSkip={() => end()}
          onSend={ui.sendMessage}
          onAction={end}
        />
      )}
    </div>,
    document.body,
  );
}

/** The hole in the veil. It keeps its place until the view has come to rest at the next one. */
function Spotlight({ rect }: { rect: Box | undefined }) {
  const middle = { x: innerWidth / 2, y: innerHeight / 2, width: 0, height: 0 };
  const { x, y, width, height } = rect ? withinWindow(rect) : middle;
  return (
    <div
      className={styles.spotlight}
      data-shown={rect !== undefined}
      style={{ left: x, top: y, width, height }}
    />
  );
}

/** With room for the ring around it. */
function withinWindow({ x, y, width, height }: Box): Box {
  // The far edges stay put when the near ones are clamped: x -8 with width 216 ends at 208, so it
  // becomes x 4 with width 204.
  const [left, top] = [Math.max(x, 4), Math.max(y, 4)];
  return {
    x: left,
    y: top,
    width: Math.min(x + width, innerWidth - 4) - left,
    height: Math.min(y + height, innerHeight - 4) - top,
  };
}

function useTarget(index: number) {
  // The index is kept with the rect to tell a stale measurement from a current one; -1 matches no
  // step.
  const [found, setFound] = useState<{ index: number; rect?: Box }>({ index: -1 });
  useEffect(() => {
    const measure = () => setFound({ index, rect: getTargetRect(DEMO_TOUR_STEPS[index]?.target) });
    // Resizes are heard only after the first measurement, or one during settling would bring the
    // card up too early.
    const timer = setTimeout(() => {
      measure();
      window.addEventListener('resize', measure);
    }, settleMs(index));
    return () => {
      clearTimeout(timer);
      window.removeEventListener('resize', measure);
    };
  }, [index]);
  return { isReady: found.index === index, rect: found.rect };
}

/** The view under the tour hears no key, and a button that has the focus keeps its Enter. */
function useTourKeys(actions: Record<string, () => void>) {
  const act = useEffectEvent((event: KeyboardEvent) => {
    event.stopPropagation();
    const action = Object.hasOwn(actions, event.key) && actions[event.key];
    if (!action || event.isComposing) return;
    const target = event.target as HTMLElement;
    // Returning before preventDefault lets the browser click the focused button.
    if (event.key === 'Enter' && target.closest('button, a')) return;
    event.preventDefault();
    action();
  });
  // Registered once; act still sees the current index through actions.
  useEffect(() => {
    const listener = (event: KeyboardEvent) => act(event);
    window.addEventListener('keydown', listener, { capture: true });
    return () => window.removeEventListener('keydown', listener, { capture: true });
  }, []);
}
