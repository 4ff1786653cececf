/*
 * Lays out the home view and the open conversation as two areas that both stay mounted, with
 * `hidden` on those not in view. Their state thus outlives a change of the item in the sidebar.
 * Whether the conversation has messages decides between transcript and start page, and whether
 * suggestions and the working strip appear.
 */
import { useUI } from '../../app/ui-state';
import { useActiveTaskId, useIsWorking, useMessageIds } from '../core';
import styles from './chat-area.module.css';
import { ChatHeader } from './chat-header';
import { Composer } from './composer/composer';
import { SuggestionPills } from './composer/suggestion-pills';
import { ConnectionErrorTooltip } from './connection-notice';
import { DashboardCard } from './home/dashboard-card';
import { HomeView } from './home/home-view';
import { QrCard, useQrCode } from './qr-card';
import { Transcript } from './transcript/transcript';

interface Props {
  /** The item in view; the area lives on behind the others. */
  activeItem: string;
  greeting: string;
}

/** The home view and the open conversation. */
export function ChatArea({ activeItem, greeting }: Props) {
  const ui = useUI();
  // Serves as the key of `Transcript`, so another conversation gets a fresh one instead of the
  // state of the last.
  const taskId = useActiveTaskId();
  const hasMessages = useMessageIds().length > 0;
  const { qrCode, dismissQrCode } = useQrCode();
  // Shown inside the transcript if there are messages; if not, it takes the place of the dashboard
  // card.
  const qrCard = qrCode && <QrCard code={qrCode} onDismiss={dismissQrCode} />;

  return (
    <>
      <main className={styles.area} data-item="home" hidden={activeItem !== 'home'}>
        <div className={styles.dragStrip} />
        {activeItem === 'home' && <ConnectionErrorTooltip />}
        <div className={styles.page}>
          <HomeView greeting={greeting} isShown={activeItem === 'home'} />
        </div>
        {hasMessages && <SuggestionPills onSent={() => ui.setActiveSidebarItem('chat')} />}
        {hasMessages && <WorkingStrip />}
      </main>
      <main className={styles.area} data-item="chat" hidden={activeItem !== 'chat'}>
        <ChatHeader />
        {activeItem === 'chat' && <ConnectionErrorTooltip />}
        {hasMessages ? (
          <Transcript key={taskId}>{qrCard}</Transcript>
        ) : (
          <div className={styles.page}>{qrCard || <DashboardCard greeting={greeting} />}</div>
        )}
        {hasMessages && <SuggestionPills />}
        {hasMessages && <WorkingStrip />}
        <Composer isShown={activeItem === 'chat'} />
      </main>
    </>
  );
}

function WorkingStrip() {
  // Both areas hold a strip, so each asks for itself and takes up no room while the agent rests.
  if (!useIsWorking()) return null;
  return (
    <div className={styles.working}>
      <span className={styles.dot} />
      Agent is working...
      <span className={styles.hint}>Esc to stop</span>
    </div>
  );
}
