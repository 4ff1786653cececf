/*
 * Draws the two faces of the wizard's first step: a full-screen splash, then a form for name,
 * LinkedIn profile and terms. The splash only reports that it should be skipped; its parent
 * decides when the form replaces it. The form reads the wizard's state and passes each edit to the
 * flow, whose welcomeLevel says how many questions are visible.
 */
import { useEffect, useRef } from 'react';
import { tindralBird } from '../../app/brand';
import { useExternalUrls } from '../../app/external-urls';
import { Checkbox, TextField } from '../../ui';
import { Revealed, StepHeading } from './step';
import styles from './welcome.module.css';
import type { WizardFlow, WizardState } from './wizard-flow';

/** The first thing that a new user sees. Any key and any click leads on. */
export function Splash({ isLeaving, onSkip }: { isLeaving: boolean; onSkip: () => void }) {
  // Key presses reach only the focused element, so without focus on mount the splash would answer
  // to clicks but not to the keyboard.
  const screen = useRef<HTMLButtonElement>(null);
  useEffect(() => screen.current?.focus(), []);
  return (
    <main>
      <button
        ref={screen}
        type="button"
        className={styles.splash}
        data-leaving={isLeaving}
        aria-label="Skip intro animation"
        onClick={onSkip}
        onKeyDown={(event) => {
          // Or it would be typed into the form.
          event.preventDefault();
          // Runs for every key, Tab included. As the default action is prevented above, Enter
          // doesn't also cause a click and a second call.
          onSkip();
        }}
      >
        <img src={tindralBird} alt="" />
        <h1>Welcome to Tindral</h1>
        <p>Your AI-powered sales assistant</p>
      </button>
    </main>
  );
}

/**
 * Levels add up: from 1 the profile is shown, from 2 the terms as well, and the name is always
 * there. The flow's acceptTerms is passed on without its object, so it must work when called as a
 * plain function.
 */
export function WelcomeForm({ state, flow }: { state: WizardState; flow: WizardFlow }) {
  const { answers, welcomeLevel, termsAccepted } = state;
  return (
    <>
      <StepHeading title="Welcome to Tindral">
        Your AI assistant for finding people, running outreach, and automating your workflow.
      </StepHeading>
      <TextField
        label="What should we call you?"
        placeholder="Your first name"
        autoComplete="given-name"
        autoFocus
        maxLength={255}
        value={answers.name}
        onChange={(name) => flow.change({ name })}
      />
      {welcomeLevel >= 1 && (
        <Revealed>
          <TextField
            label="LinkedIn profile (optional)"
            type="url"
            placeholder="linkedin.com/in/your-name"
            hint="We'll use this to personalize your network and outreach."
            value={answers.linkedinUrl}
            onChange={(linkedinUrl) => flow.change({ linkedinUrl })}
          />
        </Revealed>
      )}
      {welcomeLevel >= 2 && (
        <Revealed>
          <Terms isAccepted={termsAccepted} onChange={flow.acceptTerms} />
        </Revealed>
      )}
    </>
  );
}

/**
 * The links open outside the current page, so reading the terms doesn't make the user lose the
 * wizard.
 */
function Terms(props: { isAccepted: boolean; onChange: (isAccepted: boolean) => void }) {
  const { termsOfUse, privacyPolicy } = useExternalUrls();
  return (
    <Checkbox
      label={
        <span className={styles.terms}>
          I accept the{' '}
          <a href={termsOfUse} target="_blank" rel="noreferrer">
            terms
          </a>{' '}
          and{' '}
          <a href={privacyPolicy} target="_blank" rel="noreferrer">
            privacy policy
          </a>
          . Your recordings are kept on your device.
        </span>
      }
      checked={props.isAccepted}
      onChange={props.onChange}
    />
  );
}
