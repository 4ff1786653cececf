import { useQueryClient } from '@tanstack/react-query';
import { CircleCheck } from 'lucide-react';
import { type FormEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { errorText } from '../../app/friendly-errors';
import { useTellWhenGone } from '../../app/late-answers';
import { loginLinkedIn, verifyLinkedInCode } from '../../app/rest';
import { useAfter } from '../../app/timers';
import { useUI } from '../../app/ui-state';
import { Banner, Button, Dialog, TextField } from '../../ui';
import styles from './dialogs.module.css';
import { afterCode, afterLogin, type LoginStep } from './linkedin-accounts';
import { LINKEDIN_KEY } from './use-connected-services';

interface Props {
  open: boolean;
  /** The account that is to be connected again. */
  email?: string;
  onClose: () => void;
  /** Called once when an account was linked, before `onClose`. */
  onConnected: () => void;
}

/** Long enough to see that it worked. */
const SUCCESS_MS = 1_200;

/** Signs in to LinkedIn: e-mail and password, and the code that LinkedIn may ask for. */
export function LinkedInDialog({ open, ...props }: Props) {
  return open ? <OpenDialog {...props} /> : null;
}

function OpenDialog({ email: firstEmail = '', onClose, onConnected }: Omit<Props, 'open'>) {
  const queries = useQueryClient();
  const [step, setStep] = useState<'login' | 'verify' | 'linked'>('login');
  const [email, setEmail] = useState(firstEmail);
  const [password, setPassword] = useState('');
  const [code, setCode] = useState('');
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState('');

  const tellWhenGone = useTellWhenGone();
  const { settle } = useUI();
  const notDone = `${email} is not connected to LinkedIn.`;
  const refuse = (why: string) => {
    setError(why);
    tellWhenGone({ text: notDone, reason: why });
  };

  const isReported = useRef(false);
  const close = () => {
    if (step === 'linked') {
      if (isReported.current) return;
      isReported.current = true;
      onConnected();
    }
    onClose();
  };
  useAfter(SUCCESS_MS, step === 'linked', close);

  const go = async (ask: () => Promise<LoginStep>, fallback: string) => {
    if (isBusy) return;
    setError('');
    setIsBusy(true);
    try {
      const next = await ask();
      if (next.kind === 'refused') refuse(next.why);
      else setStep(next.kind);
      if (next.kind === 'verify') {
        tellWhenGone({ text: notDone, reason: 'LinkedIn asks for a code: please connect again.' });
      }
      // Also when the dialog was closed meanwhile: the account is linked all the same.
      if (next.kind === 'linked') {
        settle(notDone);
        void queries.invalidateQueries({ queryKey: LINKEDIN_KEY });
      }
    } catch (failure) {
      refuse(errorText(failure, fallback));
    }
    setIsBusy(false);
  };
  const logIn = () =>
    go(async () => afterLogin(await loginLinkedIn(email, password)), 'Login failed');
  const verify = () =>
    go(async () => afterCode(await verifyLinkedInCode(email, code)), 'Verification failed');

  return (
    <Dialog open onClose={close} title="Connect LinkedIn" staysOnOutsideClick>
      {step === 'login' && (
        <Step
          lead="Enter your LinkedIn credentials to connect."
          error={error}
          onSubmit={logIn}
          actions={
            <Button
              type="submit"
              variant="primary"
              disabled={!email || !password}
              busy={isBusy && 'Connecting…'}
            >
              Connect LinkedIn
            </Button>
          }
        >
          <TextField
            label="Email"
            type="email"
            placeholder="name@company.com"
            autoComplete="username"
            data-autofocus={firstEmail ? undefined : true}
            value={email}
            onChange={setEmail}
            readOnly={isBusy}
          />
          <TextField
            label="Password"
            type="password"
            placeholder="••••••••"
            autoComplete="off"
            data-autofocus={firstEmail ? true : undefined}
            hint="Credentials are securely transmitted and not stored in plain text."
            value={password}
            onChange={setPassword}
            readOnly={isBusy}
          />
        </Step>
      )}
      {step === 'verify' && (
        <Step
          lead={
            <>
              LinkedIn sent a code to <strong>{email}</strong>
            </>
          }
          error={error}
          onSubmit={verify}
          actions={
            <>
              <Button disabled={isBusy} onClick={() => setStep('login')}>
                Back
              </Button>
              <Button
                type="submit"
                variant="primary"
                disabled={code.length < 4}
                busy={isBusy && 'Verifying…'}
              >
                Verify
              </Button>
            </>
          }
        >
          <TextField
            label="Verification Code"
            placeholder="6-digit code"
            inputMode="numeric"
            autoComplete="one-time-code"
            autoFocus
            value={code}
            // A pasted code may come in groups.
            onChange={(text) => setCode(text.replace(/\s/g, '').slice(0, 6))}
            readOnly={isBusy}
          />
        </Step>
      )}
      {step === 'linked' && (
        <div className={styles.state} role="status">
          <CircleCheck className={styles.good} aria-hidden />
          <strong>LinkedIn Connected!</strong>
          <p>Your account has been linked.</p>
        </div>
      )}
    </Dialog>
  );
}

interface StepProps {
  lead: ReactNode;
  error: string;
  onSubmit: () => Promise<void>;
  actions: ReactNode;
  children: ReactNode;
}

function Step({ lead, error, onSubmit, actions, children }: StepProps) {
  const submit = (event: FormEvent) => {
    event.preventDefault();
    void onSubmit();
  };
  const form = useRef<HTMLFormElement>(null);
  // What was refused is typed anew: the password, or the code.
  useEffect(() => {
    if (error) [...(form.current?.querySelectorAll('input') ?? [])].at(-1)?.select();
  }, [error]);
  return (
    <form ref={form} className={styles.form} onSubmit={submit}>
      <p className={styles.lead}>{lead}</p>
      {error && <Banner tone="error">{error}</Banner>}
      {children}
      <footer className={styles.actions}>{actions}</footer>
    </form>
  );
}
