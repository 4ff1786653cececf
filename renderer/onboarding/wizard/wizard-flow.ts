/*
 * Drives a set-up wizard as a small state machine. One observable state holds the position, the
 * answers and what shows; the class changes it through the private set, which also works out how
 * far the welcome and about-you steps have opened. Storage decides the starting position, start
 * plays the timed intro, and the function it returns stops the timers. next checks the welcome and
 * about-you steps before it hands over to skip, which moves on or, at the last step, begins the
 * celebration.
 */
import type { Clock } from '../../../bridge/shared/clock';
import { Observable } from '../../app/observable';
import { NO_ANSWERS, type OnboardingAnswers } from './answers';

interface Step {
  id: 'welcome' | 'about-you' | 'goals' | 'connect-accounts' | 'system-permissions';
  skippable: boolean;
  actionLabel: string;
  showBack: boolean;
}

/**
 * A position is an index into this list, so the order carries meaning: 0 is taken for the welcome,
 * a user already known starts at 1, and the last entry leads to the celebration.
 */
export const STEPS: readonly Step[] = [
  { id: 'welcome', skippable: false, actionLabel: 'Get Started', showBack: false },
  { id: 'about-you', skippable: false, actionLabel: 'Continue', showBack: true },
  { id: 'goals', skippable: true, actionLabel: 'Continue', showBack: true },
  { id: 'connect-accounts', skippable: true, actionLabel: 'Continue', showBack: true },
  { id: 'system-permissions', skippable: true, actionLabel: 'Finish Setup', showBack: true },
];

const TERMS_ACCEPTED = 'tindral_terms_accepted';
const START_STEP = 'tindral_wizard_step';

/** How much of a step shows: more as one goes along, and never less again. */
type Level = 0 | 1 | 2;

export interface WizardState {
  position: number;
  answers: OnboardingAnswers;
  termsAccepted: boolean;
  /** The welcome, before its form. */
  phase: 'splash' | 'morphing' | 'form';
  welcomeLevel: Level;
  aboutLevel: Level;
  /** What keeps "about you" from going on. */
  missing: 'role' | 'website' | 'valid-website' | null;
  isCelebrating: boolean;
}

interface Options {
  clock: Clock;
  storage: Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>;
  isNewUser: boolean;
  /** From the account. */
  firstName?: string;
}

/** The way through the set-up: where the user is, what they said, and what shows when. */
export class WizardFlow {
  readonly state: Observable<WizardState>;
  /**
   * Stops the newest intro timer. It does nothing until one is set, so it may be called at any
   * time.
   */
  private cancelIntro = () => {};
  private cancelReveal: (() => void) | undefined;

  constructor(private readonly options: Options) {
    this.state = new Observable<WizardState>({
      position: startPosition(options),
      answers: { ...NO_ANSWERS, name: options.firstName ?? '' },
      termsAccepted: false,
      phase: 'splash',
      welcomeLevel: 0,
      aboutLevel: 0,
      missing: null,
      isCelebrating: false,
    });
  }

  /** Until the returned function is called. */
  start(): () => void {
    this.playIntro();
    return () => {
      this.cancelIntro();
      this.cancelReveal?.();
    };
  }

  readonly change = (answers: Partial<OnboardingAnswers>): void => {
    // Looks for the keys, not their values: an edit of either field takes the complaint away, and
    // next judges the answers afresh.
    const isMended = 'role' in answers || 'companyWebsite' in answers;
    this.set({
      answers: { ...this.state.value.answers, ...answers },
      ...(isMended && { missing: null }),
    });
  };

  readonly acceptTerms = (termsAccepted: boolean): void => this.set({ termsAccepted });

  readonly skipSplash = (): void => {
    if (this.state.value.phase === 'form') return;
    // The intro must stop first. After a skip at 500 ms the form shows at 650 ms, and the timer
    // still due at 2 s would throw the phase back to morphing.
    this.cancelIntro();
    this.set({ phase: 'morphing' });
    this.after(150, () => this.set({ phase: 'form' }));
  };

  readonly next = (): void => {
    const { position, answers } = this.state.value;
    const step = STEPS[position]?.id;
    if (step === 'welcome') {
      if (!canContinue(this.state.value)) return;
      this.noteTerms();
    }
    if (step === 'about-you') {
      const missing = whatIsMissing(answers);
      // Set even when null, so that an earlier complaint goes once the answers pass.
      this.set({ missing });
      if (missing) return;
    }
    this.skip();
  };

  /** On without a check. */
  readonly skip = (): void => {
    const { position } = this.state.value;
    // The position stays on the last step, so it cannot run past the end of STEPS.
    if (position === STEPS.length - 1) this.set({ isCelebrating: true });
    else this.set({ position: position + 1 });
  };

  readonly back = (): void => {
    this.set({ position: Math.max(0, this.state.value.position - 1) });
    // Matters for someone who started beyond the welcome: their phase is still splash, so the
    // intro plays when they first reach position 0.
    this.playIntro();
  };

  /** Once: whoever comes back finds the form. */
  private playIntro(): void {
    const { position, phase } = this.state.value;
    if (position !== 0 || phase !== 'splash') return;
    this.after(2_000, () => {
      this.set({ phase: 'morphing' });
      this.after(400, () => this.set({ phase: 'form' }));
    });
  }

  private after(ms: number, action: () => void): void {
    // The second intro timer replaces the first here, so cancelIntro reaches whichever is pending.
    this.cancelIntro = this.options.clock.after(ms, action);
  }

  private set(changes: Partial<WizardState>): void {
    const next = { ...this.state.value, ...changes };
    const { role, companyWebsite, name } = next.answers;
    // These two checks build on each other: a role and a website together go from 0 to 2 in one
    // pass, while a website alone stays at 0. Clearing a field lowers nothing.
    if (role && next.aboutLevel < 1) next.aboutLevel = 1;
    if (next.aboutLevel === 1 && companyWebsite) next.aboutLevel = 2;
    if (next.phase === 'form' && next.welcomeLevel === 0 && name.trim()) {
      // Raised at once, so the next typed letter does not set a second timer.
      next.welcomeLevel = 1;
      this.cancelReveal = this.options.clock.after(1_000, () => this.set({ welcomeLevel: 2 }));
    }
    this.state.set(next);
  }

  private noteTerms(): void {
    try {
      this.options.storage.setItem(TERMS_ACCEPTED, 'true');
    } catch (error) {
      console.warn('[SetupWizard] Could not note the terms:', error);
    }
  }
}

/** Whether the button that leads on can be pressed. */
export function canContinue({ position, phase, termsAccepted }: WizardState): boolean {
  // Beyond the welcome this is true even with gaps in the answers; next finds those itself.
  return position !== 0 || (phase === 'form' && termsAccepted);
}

function whatIsMissing({ role, companyWebsite }: OnboardingAnswers): WizardState['missing'] {
  if (!role) return 'role';
  if (!companyWebsite.trim()) return 'website';
  return isValidUrl(companyWebsite) ? null : 'valid-website';
}

/** Whether a text can be the address of a website, with or without its "https://". */
export function isValidUrl(text: string): boolean {
  const address = text.trim();
  if (!address) return false;
  const whole = /^https?:\/\//i.test(address) ? address : `https://${address}`;
  return URL.canParse(whole) && new URL(whole).hostname.includes('.');
}

function startPosition({ storage, isNewUser }: Options): number {
  const wished = Number.parseInt(storage.getItem(START_STEP) ?? '', 10);
  // Text that is not a number parses to NaN and fails both comparisons. A step that is accepted is
  // removed, so it counts for one start only.
  if (wished >= 0 && wished < STEPS.length) {
    storage.removeItem(START_STEP);
    return wished;
  }
  const isKnown =
    !isNewUser && storage.getItem(TERMS_ACCEPTED) && storage.getItem('tindral_wizard_name');
  return isKnown ? 1 : 0;
}
