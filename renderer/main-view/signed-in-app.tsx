import type { AuthUser } from '../../bridge/sign-in';
import { QueryProvider } from '../app/queries';
import { UIProvider } from '../app/ui-state';
import { AppProvider, useChat, useIsReady } from '../chat';
import { SettingsPanel } from '../settings';
import { FirstConnection } from './first-connection';
import { UnifiedView } from './unified-view';

export interface SignedInAppProps {
  user: AuthUser;
  /** Called once the user has signed out. */
  onLogout: () => void;
}

/** Everything a signed-in user sees. */
export function SignedInApp(props: SignedInAppProps) {
  return (
    <QueryProvider>
      <AppProvider userId={props.user.id}>
        <AppContent {...props} />
      </AppProvider>
    </QueryProvider>
  );
}

function AppContent({ user, onLogout }: SignedInAppProps) {
  const chat = useChat();
  const signOut = async () => {
    await chat.signOut();
    onLogout();
  };
  if (!useIsReady()) return <FirstConnection signOut={signOut} />;
  return (
    <UIProvider user={user} send={chat.send}>
      <UnifiedView />
      <SettingsPanel signOut={signOut} />
    </UIProvider>
  );
}
