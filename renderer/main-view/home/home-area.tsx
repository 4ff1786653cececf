/*
 * Lays out the home screen, with a footer that leads back to the chat once there are messages. The
 * area itself stays mounted and is merely hidden, but the page and the error tooltip are unmounted
 * while another item is active, so what they hold in local state begins anew on return.
 */
import { useUI, useUIState } from '../../app/ui-state';
import {
  ConnectionErrorTooltip,
  NotificationBell,
  SuggestionPills,
  useMessageIds,
  WorkingStrip,
} from '../../chat';
import { LeadGenHome } from '../../datasets';
import { DragStrip } from '../../ui';
import styles from './home-area.module.css';

/** Where one arrives, with the way back into the open conversation below it. */
export function HomeArea({ greeting }: { greeting: string }) {
  const ui = useUI();
  const isShown = useUIState().activeSidebarItem === 'home';
  const hasMessages = useMessageIds().length > 0;
  return (
    <main className={styles.area} data-item="home" hidden={!isShown}>
      <DragStrip />
      <div className={styles.bell}>
        <NotificationBell />
      </div>
      {isShown && <ConnectionErrorTooltip />}
      <div className={styles.page}>{isShown && <LeadGenHome greeting={greeting} />}</div>
      {hasMessages && (
        <footer className={styles.conversation}>
          <SuggestionPills onSent={() => ui.setActiveSidebarItem('chat')} />
          <WorkingStrip />
        </footer>
      )}
    </main>
  );
}
