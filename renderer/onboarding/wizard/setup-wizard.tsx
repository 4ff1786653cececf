import {
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  useEffect,
  useRef,
  useState,
} from 'react';
import { systemClock } from '../../../bridge/shared/clock';
import type { AuthUser } from '../../../bridge/sign-in';
import { tindralBird } from '../../app/brand';
import { useValue } from '../../app/use-value';
import { useSetup } from '../../chat';
import { Button } from '../../ui';
import { AboutYou } from './about-you';
import { Celebration } from './celebration';
import { ConnectAccounts, useAccountConnections } from './connect-accounts';
import { Goals } from './goals';
import styles from './setup-wizard.module.css';
import { SystemPermissions } from './system-permissions';
import { Splash, WelcomeForm } from './welcome';
import { canContinue, STEPS, WizardFlow } from './wizard-flow';

/** Makes a new user and the application known to each other. */
export function SetupWizard({ user }: { user: AuthUser }) {
  const { isNewUser = false } = useSetup();
  const [flow] = useState(
    () =>
      new WizardFlow({
        clock: systemClock,
        storage: localStorage,
        isNewUser,
        // An account made by e-mail keeps the whole name there.
        firstName: user.firstName?.trim().split(/\s/)[0],
      }),
  );
  useEffect(() => flow.start(), [flow]);
  const state = useValue(flow.state);
  const { position, phase, answers, termsAccepted, isCelebrating } = state;
  // Here, not in their step: what was begun there goes on behind the next.
  const connections = useAccountConnections();
  useWholeScreen(STEPS[position]?.id === 'system-permissions');

  if (isCelebrating) return <Celebration answers={answers} termsAccepted={termsAccepted} />;
  if (position === 0 && phase !== 'form') {
    return <Splash isLeaving={phase === 'morphing'} onSkip={flow.skipSplash} />;
  }

  const step = STEPS[position]!;
  const screens: Record<typeof step.id, () => ReactNode> = {
    welcome: () => <WelcomeForm state={state} flow={flow} />,
    'about-you': () => <AboutYou state={state} change={flow.change} />,
    goals: () => <Goals answers={answers} change={flow.change} />,
    'connect-accounts': () => <ConnectAccounts connections={connections} />,
    'system-permissions': () => <SystemPermissions />,
  };
  const goOnWithEnter = (event: KeyboardEvent<HTMLElement>) => {
    if (!isEnterForWizard(event)) return;
    // Or it would press the button that has the focus next.
    event.preventDefault();
    if (canContinue(state)) flow.next();
  };
  return (
    <main className={styles.wizard} aria-label="Setup" onKeyDown={goOnWithEnter}>
      <header className={styles.top}>
        <img src={tindralBird} alt="" />
        <strong>Tindral</strong>
        <div className={styles.progress} aria-hidden>
          <div style={{ width: `${((position + 1) / STEPS.length) * 100}%` }} />
        </div>
        <span className={styles.count}>
          {position + 1} / {STEPS.length}
        </span>
      </header>
      <StepBody key={position} isWide={step.id === 'system-permissions'}>
        {screens[step.id]()}
      </StepBody>
      <footer className={styles.bottom}>
        {step.showBack && (
          <Button variant="ghost" size="lg" className={styles.back} onClick={once(flow.back)}>
            Back
          </Button>
        )}
        <span className={styles.space} />
        {step.skippable && (
          <Button variant="ghost" size="lg" onClick={once(flow.skip)}>
            Skip
          </Button>
        )}
        <Button
          variant="primary"
          size="lg"
          disabled={!canContinue(state)}
          onClick={once(flow.next)}
        >
          {step.actionLabel}
        </Button>
      </footer>
    </main>
  );
}

/** The second half of a double click would answer the next step unseen. */
const once = (go: () => void) => (event: MouseEvent) => {
  if (event.detail < 2) go();
};

/** System Settings has its place beside the explanation. Afterwards the sidebar is back. */
function useWholeScreen(isNeeded: boolean) {
  useEffect(() => {
    if (!isNeeded) return;
    const { maximize, restoreSidebar } = window.api.window;
    maximize().catch(() => {});
    return () => void restoreSidebar().catch(() => {});
  }, [isNeeded]);
}

/** Each step begins at its top, and with the focus, so that it is read out. */
function StepBody({ isWide, children }: { isWide: boolean; children: ReactNode }) {
  const body = useRef<HTMLElement>(null);
  useEffect(() => {
    if (!body.current?.contains(document.activeElement)) body.current?.focus();
  }, []);
  return (
    <section ref={body} className={styles.body} data-wide={isWide} tabIndex={-1}>
      <div className={styles.column}>{children}</div>
    </section>
  );
}

/** Buttons and links have their own use for Enter, and so have dialogs over the page and word input. */
function isEnterForWizard(event: KeyboardEvent<HTMLElement>): boolean {
  const { key, shiftKey, repeat, nativeEvent, currentTarget } = event;
  const target = event.target as HTMLElement;
  if (key !== 'Enter' || shiftKey || repeat || nativeEvent.isComposing) return false;
  if (!currentTarget.contains(target)) return false;
  return !target.closest('a, button:not([role="checkbox"])');
}
