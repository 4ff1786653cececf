import { useUI, useUIState } from '../../app/ui-state';
import { ConnectionErrorTooltip, SuggestionPills, useMessageIds, WorkingStrip } from '../../chat';
import styles from './home-area.module.css';
import { HomeView } from './home-view';

/** Where one arrives, with the way back into the open conversation below it. */
export function HomeArea({ greeting }: { greeting: string }) {
  const ui = useUI();
  const isShown = useUIState().activeSidebarItem === 'home';
  const hasMessages = useMessageIds().length > 0;
  return (
    <main className={styles.area} data-item="home" hidden={!isShown}>
      <div className={styles.dragStrip} />
      {isShown && <ConnectionErrorTooltip />}
      <div className={styles.page}>
        <HomeView greeting={greeting} isShown={isShown} />
      </div>
      {hasMessages && (
        <footer className={styles.conversation}>
          <SuggestionPills onSent={() => ui.setActiveSidebarItem('chat')} />
          <WorkingStrip />
        </footer>
      )}
    </main>
  );
}
