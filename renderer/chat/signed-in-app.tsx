/*
 * Starts the chat core for one user and shows a loading screen until it is ready, then the main
 * view together with the settings.
 */
import type { AuthUser } from '../../bridge/sign-in';
import { LoadingScreen } from '../app/loading';
import { UIProvider } from '../app/ui-state';
import { AppProvider, useIsReady } from './core';
import { SettingsPanel } from './view/settings-panel';
import { UnifiedView } from './view/unified-view';

export interface SignedInAppProps {
  user: AuthUser;
  /** Called once the user has signed out. */
  onLogout: () => void;
}

/** Everything a signed-in user sees. */
export function SignedInApp(props: SignedInAppProps) {
  return (
    <AppProvider userId={props.user.id}>
      <AppContent {...props} />
    </AppProvider>
  );
}

function AppContent({ user, onLogout }: SignedInAppProps) {
  // `UIProvider` stands below this check, so the state of the screens begins only once the core is
  // ready.
  if (!useIsReady()) return <LoadingScreen />;
  return (
    <UIProvider>
      <UnifiedView />
      <SettingsPanel user={user} onLogout={onLogout} />
    </UIProvider>
  );
}
