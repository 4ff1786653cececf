import { lazy, Suspense } from 'react';
import { Button } from '../../ui/button';
import { accepted } from '../answers';
import { LoadingScreen } from '../loading';
import { useLeave } from '../use-leave';
import { useSignInState } from './use-sign-in-state';
import { useStartupUpdate } from './use-startup-update';

const loadSignIn = () => import('../../sign-in');
const loadSignedInApp = () => import('../../main-view');
const LoginScreen = lazy(async () => ({ default: (await loadSignIn()).LoginScreen }));
const SignedInApp = lazy(async () => ({ default: (await loadSignedInApp()).SignedInApp }));
const PermissionsSetup = lazy(async () => ({
  default: (await import('../../onboarding')).PermissionsSetup,
}));

const UNREACHABLE =
  "We can't reach the sign-in service. Please check your internet connection: Tindral carries on by itself once it's back.";

/** What the window shows: its own page, or the permissions setup in the overlay window. */
export function Root() {
  const mode = new URLSearchParams(location.search).get('mode');
  if (mode !== 'permissions') return <App />;
  return (
    <Suspense>
      <PermissionsSetup onComplete={leavePermissionsSetup} />
    </Suspense>
  );
}

/** The one screen that the main window shows. */
export function App() {
  const { updateState, isUpdateBlocking } = useStartupUpdate();
  const signIn = useSignInState();

  if (isUpdateBlocking) return <LoadingScreen updateState={updateState} />;
  if (signIn.state === 'unreachable') return <Unreachable />;
  return (
    <Suspense fallback={<LoadingScreen />}>
      {signIn.state === 'loading' && <LoadingScreen />}
      {signIn.state === 'authenticated' && <SignedInApp user={signIn.user} />}
      {signIn.state === 'unauthenticated' && (
        <LoginScreen wasRefused={signIn.wasRefused} onLoginSuccess={signIn.succeed} />
      )}
    </Suspense>
  );
}

/** Waits for the sign-in service, or for the user to want no more of it. */
function Unreachable() {
  const { leave, busy, failure } = useLeave(async () => {
    await accepted(window.api.auth.logout());
  });
  return (
    <LoadingScreen
      notice={failure ?? UNREACHABLE}
      actions={
        <Button size="sm" busy={busy} onClick={leave}>
          Sign out
        </Button>
      }
    />
  );
}

/** Fetches the screens that follow while the first one is still up. */
export function prefetchScreens() {
  if (location.search.includes('mode=permissions')) return;
  void loadSignIn();
  void loadSignedInApp();
}

function leavePermissionsSetup() {
  window.api.permissions.complete();
  setTimeout(() => location.assign(`${location.origin}/`), 300);
}
