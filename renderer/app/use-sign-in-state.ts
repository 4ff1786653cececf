import { useCallback, useEffect, useState } from 'react';
import type { AuthUser } from '../../bridge/sign-in';

type SignInState =
  /** `unreachable`: a stored sign-in waits for the service; the main process keeps trying. */
  | { state: 'loading' | 'unreachable' | 'unauthenticated'; user?: undefined }
  | { state: 'authenticated'; user: AuthUser };

const SIGNED_OUT: SignInState = { state: 'unauthenticated' };

/** Who is signed in, from the stored sign-in at first and from the main process's reports after. */
export function useSignInState() {
  const [signIn, setSignIn] = useState<SignInState>({ state: 'loading' });
  const succeed = useCallback((user: AuthUser) => setSignIn({ state: 'authenticated', user }), []);
  const reset = useCallback(() => setSignIn(SIGNED_OUT), []);

  useEffect(() => {
    // A report that arrives while the first answer is on its way is the newer of the two.
    let reported = false;
    const unsubscribe = window.api.auth.onAuthStateChange(({ authenticated, user }) => {
      reported = true;
      setSignIn(authenticated && user ? { state: 'authenticated', user } : SIGNED_OUT);
    });
    readStoredSignIn().then((stored) => {
      if (!reported) setSignIn(stored);
    });
    return () => {
      reported = true;
      unsubscribe();
    };
  }, []);

  return { ...signIn, succeed, reset };
}

async function readStoredSignIn(): Promise<SignInState> {
  try {
    const { authenticated, unreachable } = await window.api.auth.isAuthenticated();
    if (unreachable) return { state: 'unreachable' };
    if (!authenticated) return SIGNED_OUT;
    const { user } = await window.api.auth.getUser();
    return user ? { state: 'authenticated', user } : SIGNED_OUT;
  } catch (error) {
    console.error('Auth check failed:', error);
    return SIGNED_OUT;
  }
}
