/*
 * Stacks the providers a signed-in user needs and picks which of three screens to show. The order
 * of nesting matters: the content reads the chat from AppProvider and hands its ask function to
 * UIProvider, and the screens in turn rely on both. Notices stand beside the screen, not inside
 * it, so they survive a change from one screen to another.
 */
import type { AuthUser } from '../../bridge/sign-in';
import { useDesktopAnalytics } from '../analytics';
import { LoadingScreen } from '../app/loading';
import { QueryProvider } from '../app/queries';
import { UIProvider } from '../app/ui-state';
import { AppProvider, useChat, useIsAgentReserved, useIsReady, useSetup } from '../chat';
import { RecordingProvider, useMeetingDetection } from '../meetings';
import { SetupWizard } from '../onboarding';
import { SettingsPanel } from '../settings';
import { FirstConnection } from './first-connection';
import { NoticeLines } from './notice-line';
import { isPanel } from './panels/panels';
import styles from './signed-in-app.module.css';
import { UnifiedView } from './unified-view';

interface Props {
  user: AuthUser;
}

/** Everything a signed-in user sees. */
export function SignedInApp(props: Props) {
  return (
    <QueryProvider>
      <AppProvider
        userId={props.user.id}
        placeholder={(notice) => <LoadingScreen notice={notice} />}
      >
        <RecordingProvider>
          <AppContent {...props} />
        </RecordingProvider>
      </AppProvider>
    </QueryProvider>
  );
}

/**
 * Separate from SignedInApp because useChat has to be called below AppProvider.
 */
function AppContent(props: Props) {
  useDesktopAnalytics();
  const { ask } = useChat();
  return (
    <UIProvider user={props.user} send={ask} isPanel={isPanel}>
      <div className={styles.app}>
        <div className={styles.screen}>
          <Screen {...props} />
        </div>
        <NoticeLines />
      </div>
    </UIProvider>
  );
}

function Screen({ user }: Props) {
  // A call that begins waits for no agent.
  useMeetingDetection();
  const { signOut } = useChat();
  // All hooks stand above the early returns, since React needs them called in the same order on
  // each render.
  const { stage } = useSetup();
  const isReady = useIsReady();
  const isAgentReserved = useIsAgentReserved();
  // The agent starts behind it.
  if (stage === 'wizard' && !isAgentReserved) return <SetupWizard user={user} />;
  // Also catches a wizard stage whose agent is reserved, and a finished setup that isn't ready. If
  // readiness is lost later, UnifiedView unmounts and its local state, such as the greeting,
  // starts anew.
  if (stage !== 'complete' || !isReady) return <FirstConnection signOut={signOut} />;
  return (
    <>
      <UnifiedView />
      <SettingsPanel signOut={signOut} />
    </>
  );
}
