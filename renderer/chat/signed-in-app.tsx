import type { AuthUser } from '../../bridge/sign-in';
import { AppProvider, useIsReady } from './core';

export interface SignedInAppProps {
  user: AuthUser;
  /** Called once the user has signed out. */
  onLogout: () => void;
}

/** Everything a signed-in user sees. */
export function SignedInApp({ user }: SignedInAppProps) {
  return (
    <AppProvider userId={user.id}>
      <MainScreen />
    </AppProvider>
  );
}

function MainScreen() {
  return <main aria-busy={!useIsReady()} />;
}
