import { useEffect, useRef, useState } from 'react';
import { messageOf } from '../../bridge/shared/message-of';
import { errorText } from '../app/friendly-errors';

export type GoogleSignIn = ReturnType<typeof useGoogleSignIn>;

/** Waits while the user signs in with Google in the system browser. */
export function useGoogleSignIn(showError: (text: string) => void) {
  const [isWaiting, setWaiting] = useState(false);
  // A cancelled attempt still answers, perhaps after the next one has begun.
  const attempt = useRef(0);

  const end = () => {
    attempt.current++;
    setWaiting(false);
  };

  useEffect(
    () =>
      window.api.auth.onAuthStateChange(({ authenticated, user }) => {
        if (authenticated && user) setWaiting(false);
      }),
    [],
  );

  const start = async () => {
    const own = ++attempt.current;
    showError('');
    setWaiting(true);
    const error = await window.api.auth.loginWithGoogle().then(
      // A success needs nothing here: the report of the new sign-in has come before it.
      (answer) => (answer.success ? undefined : answer.error),
      messageOf,
    );
    if (error === undefined || own !== attempt.current) return;
    end();
    if (!error.includes('cancelled')) showError(errorText(error));
  };

  const cancel = async () => {
    end();
    try {
      await window.api.auth.cancelGoogleLogin();
    } catch (error) {
      console.error('Failed to cancel Google login:', error);
    }
  };

  return { isWaiting, start, cancel };
}
