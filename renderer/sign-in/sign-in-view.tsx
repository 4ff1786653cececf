/*
 * Offers two ways in, Google and e-mail, for signing in as well as for signing up; the mode picks
 * the texts and the fields. Both ways share one error text, which starting either of them clears.
 * While one is under way, the other and the mode switch are disabled. An e-mail success goes out
 * through `onSuccess`, but a Google success isn't passed on from here: the parent hears of it
 * through its own subscription to sign-in changes.
 */
import { useState } from 'react';
import type { AuthUser } from '../../bridge/sign-in';
import { tindralLogo } from '../app/brand';
import { useExternalUrls } from '../app/external-urls';
import { Banner, Button } from '../ui';
import { EmailForm } from './email-form';
import { GoogleButton } from './google-button';
import styles from './login-screen.module.css';
import type { Mode } from './texts';
import { useGoogleSignIn } from './use-google-sign-in';
import { useTask } from './use-task';

/**
 * In each mode, `question` and `other` are about the opposite one: `other` labels the button that
 * leads there.
 */
const TEXTS = {
  login: {
    heading: 'Your pipeline runs itself.',
    google: 'Continue with Google',
    question: "Don't have an account?",
    other: 'Sign up free',
  },
  signup: {
    heading: 'Start closing faster',
    google: 'Sign up with Google',
    question: 'Already have an account?',
    other: 'Sign in',
  },
} as const;

interface Props {
  mode: Mode;
  wasRefused: boolean;
  /**
   * The parent uses the mode as this view's key, so a change mounts it anew and drops the typed
   * entries and the error.
   */
  onModeChange: (mode: Mode) => void;
  onSuccess: (user: AuthUser) => void;
  /**
   * Gets the address as it was typed; the code view then verifies and resends with it.
   */
  onNeedsConfirmation: (email: string) => void;
}

export function SignInView(props: Props) {
  const { mode, wasRefused, onModeChange, onSuccess, onNeedsConfirmation } = props;
  const [error, setError] = useState('');
  // Kept apart from Google's waiting, so the form's button tells of progress only for its own
  // request, though it is disabled during both.
  const form = useTask(setError);
  const google = useGoogleSignIn(setError);
  const { privacyPolicy, termsOfUse } = useExternalUrls();
  const texts = TEXTS[mode];

  return (
    <>
      <header className={styles.header}>
        <img className={styles.logo} src={tindralLogo} alt="Tindral" />
        <h1 className={styles.heading}>{texts.heading}</h1>
        <ul className={styles.tags}>
          {['Leads', 'Outreach', 'Meetings', 'Follow-ups'].map((tag) => (
            <li key={tag}>{tag}</li>
          ))}
        </ul>
      </header>

      <section className={styles.card}>
        {wasRefused && <Banner tone="info">Your session has ended. Please sign in again.</Banner>}
        <GoogleButton label={texts.google} google={google} disabled={form.isBusy} />
        <div className={styles.divider}>or</div>
        <EmailForm
          mode={mode}
          isBusy={form.isBusy}
          disabled={form.isBusy || google.isWaiting}
          run={form.run}
          onSuccess={onSuccess}
          onNeedsConfirmation={onNeedsConfirmation}
        />
        {error && <Banner tone="error">{error}</Banner>}
        {mode === 'signup' && (
          <p className={styles.agreement}>
            By signing up you agree to our <PageLink to={termsOfUse}>Terms</PageLink> &{' '}
            <PageLink to={privacyPolicy}>Privacy</PageLink>
          </p>
        )}
      </section>

      <footer className={styles.footer}>
        <p>
          {texts.question}{' '}
          <Button
            variant="link"
            disabled={form.isBusy || google.isWaiting}
            onClick={() => onModeChange(mode === 'login' ? 'signup' : 'login')}
          >
            {texts.other}
          </Button>
        </p>
        <p className={styles.legal}>
          <PageLink to={privacyPolicy}>Privacy</PageLink>
          <span aria-hidden>|</span>
          <PageLink to={termsOfUse}>Terms</PageLink>
        </p>
      </footer>
    </>
  );
}

/** Opens in the system browser: the main window hands new windows over to it. */
function PageLink({ to, children }: { to: string | undefined; children: string }) {
  // While the address is undefined, React leaves out `href` and the text is no working link.
  // `noreferrer` also keeps the opened page from reaching back to this window.
  return (
    <a href={to} target="_blank" rel="noreferrer">
      {children}
    </a>
  );
}
