import { useEffect, useState } from 'react';
import type { AuthUser } from '../../bridge/sign-in';
import { DragStrip } from '../ui';
import { AnimatedBackground } from './animated-background';
import { CodeView } from './code-view';
import styles from './login-screen.module.css';
import { SignInView } from './sign-in-view';
import type { Mode } from './texts';
import { useResendCode } from './use-resend-code';

interface Props {
  /** The service has ended the sign-in that the user had: they read why they are here. */
  wasRefused?: boolean;
  onLoginSuccess: (user: AuthUser) => void;
}

/** Shown while nobody is signed in. Every way to sign in ends in `onLoginSuccess`. */
export function LoginScreen({ wasRefused = false, onLoginSuccess }: Props) {
  const [mode, setMode] = useState<Mode>('login');
  const [unconfirmedEmail, setUnconfirmedEmail] = useState<string>();
  // Lives here, since leaving the code view doesn't end the wait.
  const resend = useResendCode();

  useEffect(
    () =>
      window.api.auth.onAuthStateChange(({ authenticated, user }) => {
        if (authenticated && user) onLoginSuccess(user);
      }),
    [onLoginSuccess],
  );

  return (
    <div className={styles.screen}>
      <AnimatedBackground />
      <DragStrip />
      <main className={styles.content}>
        {unconfirmedEmail ? (
          <CodeView
            email={unconfirmedEmail}
            resend={resend}
            onSuccess={onLoginSuccess}
            onBack={() => {
              setUnconfirmedEmail(undefined);
              setMode('login');
            }}
          />
        ) : (
          <SignInView
            key={mode}
            mode={mode}
            wasRefused={wasRefused}
            onModeChange={setMode}
            onSuccess={onLoginSuccess}
            onNeedsConfirmation={setUnconfirmedEmail}
          />
        )}
      </main>
    </div>
  );
}
