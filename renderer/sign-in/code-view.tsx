/*
 * Takes a six-digit code for one e-mail address and trades it for a signed-in user. Checking and
 * resending run as two separate tasks, each with its own busy flag, but both write to one error
 * text, so starting either clears what the other left. The resend state comes from the parent,
 * which lets its cooldown outlast this view.
 */
import { CircleCheck } from 'lucide-react';
import { type FormEvent, useRef, useState } from 'react';
import type { AuthUser } from '../../bridge/sign-in';
import { Banner, Button } from '../ui';
import styles from './login-screen.module.css';
import { AUTH_LABELS } from './texts';
import type { ResendCode } from './use-resend-code';
import { useTask } from './use-task';

/**
 * The input filter, the submit guard and the button share this. The "6-digit" wording and the
 * placeholder are written out by hand, so they have to change along with it.
 */
const CODE_LENGTH = 6;

interface Props {
  email: string;
  resend: ResendCode;
  onSuccess: (user: AuthUser) => void;
  onBack: () => void;
}

/** Confirms a new account with the code that arrived by e-mail. */
export function CodeView({ email, resend, onSuccess, onBack }: Props) {
  const [code, setCode] = useState('');
  const [error, setError] = useState('');
  const check = useTask(setError);
  const sending = useTask(setError);
  const field = useRef<HTMLInputElement>(null);

  const verify = (event: FormEvent) => {
    event.preventDefault();
    // Holds however the form gets submitted: an incomplete code sends no request and shows no
    // error.
    if (code.length !== CODE_LENGTH) return;
    void check.run(async () => {
      const answer = await window.api.auth.verifyOtp(email, code);
      // `return void` yields undefined, which the task takes to mean that nothing went wrong.
      if (answer.success) return void onSuccess(answer.user);
      // With the wrong code selected, typing replaces it. Otherwise new digits at the end would be
      // cut off by the length limit.
      field.current?.select();
      return answer.error || AUTH_LABELS.VERIFICATION_FAILED;
    });
  };

  const resendCode = () =>
    sending.run(async () => {
      const problem = await resend.resend(email);
      // What comes next is typing the new code over the old one.
      if (!problem) field.current?.select();
      return problem;
    });

  return (
    <section className={`${styles.card} ${styles.codeCard}`}>
      <span className={styles.check}>
        <CircleCheck size={26} aria-hidden />
      </span>
      <h1 className={styles.codeHeading}>Verify your email</h1>
      <p className={styles.sentTo}>
        We sent a 6-digit code to <strong>{email}</strong>
      </p>
      {error && <Banner tone="error">{error}</Banner>}
      {resend.isSent && <Banner tone="success">New code sent!</Banner>}

      <form className={styles.form} onSubmit={verify}>
        <input
          ref={field}
          className={styles.code}
          aria-label="6-digit code"
          inputMode="numeric"
          autoComplete="one-time-code"
          placeholder="000000"
          value={code}
          onChange={(event) => setCode(digitsOf(event.target.value))}
          readOnly={check.isBusy}
          // biome-ignore lint/a11y/noAutofocus: the view has this one field to fill in
          autoFocus
        />
        <Button
          type="submit"
          variant="primary"
          size="lg"
          disabled={code.length !== CODE_LENGTH}
          busy={check.isBusy && 'Verifying...'}
        >
          Verify
        </Button>
      </form>

      <hr className={styles.rule} />
      <p className={styles.resend}>
        Didn't receive it? Check spam, or
        <Button
          variant="link"
          disabled={resend.cooldown > 0 || sending.isBusy}
          onClick={resendCode}
        >
          {resend.cooldown > 0 ? `Resend code (${resend.cooldown}s)` : 'Resend code'}
        </Button>
      </p>
      <Button
        variant="ghost"
        onClick={() => {
          // The note belongs to the parent's state, so without this it could still show if the
          // code view opened again within its few seconds.
          resend.hideNote();
          onBack();
        }}
      >
        Back to sign in
      </Button>
    </section>
  );
}

/**
 * Strips first and cuts second, so separators don't use up places: "12-3 a45678" becomes
 * "12345678" and then "123456". The other order would leave "123".
 */
function digitsOf(text: string): string {
  return text.replace(/\D/g, '').slice(0, CODE_LENGTH);
}
