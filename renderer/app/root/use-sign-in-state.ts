import { startTransition, useCallback, useEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import type { AuthUser } from '../../../bridge/sign-in';

type SignInState =
  /** `unreachable`: a stored sign-in waits for the service; the main process keeps trying. */
  | {
      state: 'loading' | 'unreachable' | 'unauthenticated';
      /** The service has ended a sign-in that the user had. */
      wasRefused?: boolean;
      user?: undefined;
    }
  | { state: 'authenticated'; wasRefused?: undefined; user: AuthUser };

const SIGNED_OUT: SignInState = { state: 'unauthenticated' };

/** Who is signed in, from the stored sign-in at first and from the main process's reports after. */
export function useSignInState() {
  const [signIn, setSignIn] = useState<SignInState>({ state: 'loading' });
  const userId = useRef<string>(undefined);

  const follow = useCallback((next: SignInState) => {
    if (userId.current && userId.current !== next.user?.id) {
      // The screens put back what they changed outside the page, such as the window's size.
      flushSync(() => setSignIn({ state: 'loading' }));
      // Ends all that the page has begun for its user: none of it may reach the next one.
      location.reload();
      return;
    }
    userId.current = next.user?.id;
    // The loading screen stays until the next one can be drawn. As a fallback it would stay longer.
    startTransition(() => setSignIn(next));
  }, []);
  const succeed = useCallback(
    (user: AuthUser) => follow({ state: 'authenticated', user }),
    [follow],
  );

  useEffect(() => {
    // A report that arrives while the first answer is on its way is the newer of the two.
    let reported = false;
    const unsubscribe = window.api.auth.onAuthStateChange(({ authenticated, user, refused }) => {
      reported = true;
      follow(authenticated && user ? { state: 'authenticated', user } : signedOut(refused));
    });
    readStoredSignIn().then((stored) => {
      if (!reported) follow(stored);
    });
    return () => {
      reported = true;
      unsubscribe();
    };
  }, [follow]);

  return { ...signIn, succeed };
}

function signedOut(wasRefused = false): SignInState {
  return wasRefused ? { state: 'unauthenticated', wasRefused } : SIGNED_OUT;
}

async function readStoredSignIn(): Promise<SignInState> {
  try {
    const { authenticated, unreachable, refused } = await window.api.auth.isAuthenticated();
    if (unreachable) return { state: 'unreachable' };
    if (!authenticated) return signedOut(refused);
    const { user } = await window.api.auth.getUser();
    return user ? { state: 'authenticated', user } : SIGNED_OUT;
  } catch (error) {
    console.error('Auth check failed:', error);
    return SIGNED_OUT;
  }
}
