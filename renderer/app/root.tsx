/*
 * Picks the window's screen from two hooks: a blocking update wins, then an undecided sign-in,
 * then the app or the login form. The prefetch calls the same import functions as the `lazy`
 * screens, so a module already requested isn't fetched again when it is drawn.
 */
import { lazy, Suspense } from 'react';
import { LoadingScreen } from './loading';
import { useSignInState } from './use-sign-in-state';
import { useStartupUpdate } from './use-startup-update';

const loadSignIn = () => import('../sign-in');
const loadSignedInApp = () => import('../chat');
const LoginScreen = lazy(async () => ({ default: (await loadSignIn()).LoginScreen }));
const SignedInApp = lazy(async () => ({ default: (await loadSignedInApp()).SignedInApp }));

/** The one screen that the window shows. */
export function Root() {
  // Both hooks stand before the first return because React needs the same hooks on every render.
  const { updateState, isUpdateBlocking } = useStartupUpdate();
  const signIn = useSignInState();

  if (isUpdateBlocking) return <LoadingScreen updateState={updateState} />;
  if (signIn.state === 'loading') return <LoadingScreen />;
  return (
    <Suspense fallback={<LoadingScreen />}>
      {signIn.state === 'authenticated' ? (
        <SignedInApp user={signIn.user} onLogout={signIn.reset} />
      ) : (
        <LoginScreen onLoginSuccess={signIn.succeed} />
      )}
    </Suspense>
  );
}

/** Fetches the screens that follow while the first one is still up. */
export function prefetchScreens() {
  void loadSignIn();
  void loadSignedInApp();
}
