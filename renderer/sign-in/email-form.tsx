/*
 * Collects an address and a password, plus names for a new account, and sends them to the login or
 * the signup call. The request goes through the `run` it is given, so the busy state and the error
 * text belong to the caller: a returned text is a problem to show, and undefined means that one of
 * the two callbacks has taken over. What was typed lives in one state object here and is gone once
 * the form unmounts.
 */
import { type FormEvent, useState } from 'react';
import type { AuthUser } from '../../bridge/sign-in';
import { Button, TextField } from '../ui';
import styles from './login-screen.module.css';
import { AUTH_LABELS, type Mode } from './texts';

const NO_ENTRIES = { email: '', password: '', firstName: '', lastName: '' };

interface Props {
  mode: Mode;
  isBusy: boolean;
  /**
   * Also true while another way of signing in is under way, whereas `isBusy` is about this form's
   * own request.
   */
  disabled: boolean;
  run: (request: () => Promise<string | undefined>) => Promise<void>;
  onSuccess: (user: AuthUser) => void;
  onNeedsConfirmation: (email: string) => void;
}

export function EmailForm(props: Props) {
  const { mode, isBusy, disabled, run } = props;
  const [entries, setEntries] = useState(NO_ENTRIES);
  const field = (name: keyof typeof NO_ENTRIES) => ({
    value: entries[name],
    // Starts from the latest entries, so two fields that change in one batch, as with autofill,
    // don't overwrite each other.
    onChange: (text: string) => setEntries((last) => ({ ...last, [name]: text })),
    // A disabled field would lose the keyboard's focus.
    readOnly: isBusy,
    disabled: disabled && !isBusy,
  });

  const submit = (event: FormEvent) => {
    event.preventDefault();
    void run(() => (mode === 'login' ? logIn(entries, props) : signUp(entries, props)));
  };

  return (
    <form className={styles.form} onSubmit={submit}>
      {mode === 'signup' && (
        <div className={styles.names}>
          <TextField
            {...field('firstName')}
            placeholder="First name"
            autoComplete="given-name"
            autoFocus
          />
          <TextField {...field('lastName')} placeholder="Last name" autoComplete="family-name" />
        </div>
      )}
      <TextField
        {...field('email')}
        type="email"
        placeholder="Work email"
        autoComplete="email"
        required
        autoFocus={mode === 'login'}
      />
      <TextField
        {...field('password')}
        type="password"
        placeholder={mode === 'login' ? 'Password' : 'Create password (8+ characters)'}
        autoComplete={mode === 'login' ? 'current-password' : 'new-password'}
        required
      />
      <Button
        type="submit"
        variant="primary"
        size="lg"
        disabled={disabled}
        busy={isBusy && (mode === 'login' ? AUTH_LABELS.SIGNING_IN : AUTH_LABELS.SIGNING_UP)}
      >
        {mode === 'login' ? 'Sign in with email' : 'Create account'}
      </Button>
    </form>
  );
}

type Entries = typeof NO_ENTRIES;

/**
 * Doesn't check the password's length: a short one goes to the service as it is. Here the need for
 * confirmation comes with an answer that is no success, unlike in `signUp`.
 */
async function logIn({ email, password }: Entries, props: Props) {
  const answer = await window.api.auth.login(email, password);
  if (answer.success) props.onSuccess(answer.user);
  else if (answer.needsConfirmation) props.onNeedsConfirmation(email);
  else return answer.error || AUTH_LABELS.LOGIN_FAILED;
}

async function signUp({ email, password, firstName, lastName }: Entries, props: Props) {
  if (password.length < 8) return AUTH_LABELS.PASSWORD_TOO_SHORT;
  // Empty parts drop out, so "" and "Lovelace" give "Lovelace" without a leading space. Two empty
  // names give undefined instead of an empty string.
  const name = [firstName, lastName].filter(Boolean).join(' ') || undefined;
  const answer = await window.api.auth.signup(email, password, name);
  if (!answer.success) return answer.error || AUTH_LABELS.SIGNUP_FAILED;
  // Confirmation goes before the user, so an answer with both leads to the code. A success with
  // neither leaves nothing to go on with and is told as a failure.
  if (answer.needsConfirmation) props.onNeedsConfirmation(email);
  else if (answer.user) props.onSuccess(answer.user);
  else return AUTH_LABELS.SIGNUP_FAILED;
}
