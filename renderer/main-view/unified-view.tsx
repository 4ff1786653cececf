/*
 * Lays out the main screen and ties the window-wide hooks to it. The selected item comes from the
 * shared UI state, while the open finder and the tour's current target are local. Whatever has to
 * stay usable above a blocked area is placed outside the element marked inert: the rail beside the
 * content, and the tour beside the whole view.
 */
import { useEffect, useRef, useState } from 'react';
import { Kept } from '../app/in-sight';
import { useUI, useUIState } from '../app/ui-state';
import { ChatView, DropArea, useConnection, useWork } from '../chat';
import { DemoTour, useDemoTour } from '../onboarding';
import {
  ActivitySidebar,
  CommandBar,
  DashboardHome,
  getRandomGreeting,
  SearchDialog,
} from '../overview';
import { ChatHeader } from './header/chat-header';
import { HomeArea } from './home/home-area';
import { PanelArea } from './panels/panel-area';
import { SidebarIconRail } from './rail/sidebar-icon-rail';
import styles from './unified-view.module.css';
import { useShortcuts } from './use-shortcuts';
import { useWindowRequests } from './use-window-requests';

/** The main screen: the rail, and beside it the chat or one of the panels. */
export function UnifiedView() {
  const ui = useUI();
  const { activeSidebarItem, isSettingsOpen, isActivityOpen } = useUIState();
  // Picked in the initializer, so it stays the same through re-renders until the screen mounts
  // again.
  const [greeting] = useState(() => getRandomGreeting());
  // One value for both dialogs, so the command bar and the search can never be open together;
  // asking for one replaces the other.
  const [finder, setFinder] = useState<'commands' | 'search'>();
  const closeFinder = () => setFinder(undefined);
  useShortcuts(() => setFinder('commands'));
  useWindowRequests();
  useHomeAfterDisconnect();
  const tour = useDemoTour();
  const [tourTarget, setTourTarget] = useState<string>();
  // Needs the active check too, as the last target stays in state after the tour has stopped.
  const isShowingDashboard = tour.isActive && tourTarget?.startsWith('dashboard');

  return (
    <>
      <div className={styles.view} inert={tour.isActive}>
        <Glow />
        <SidebarIconRail />
        <Kept className={styles.content} inert={isSettingsOpen || isActivityOpen}>
          <HomeArea greeting={greeting} />
          <ChatView
            isShown={activeSidebarItem === 'chat'}
            header={<ChatHeader onSearch={() => setFinder('search')} />}
            whenEmpty={<DashboardHome />}
            isCovered={isShowingDashboard}
          />
          <PanelArea />
        </Kept>
        <DropArea />
        {isActivityOpen && <ActivitySidebar onClose={() => ui.showActivity(false)} />}
        {finder === 'commands' && <CommandBar onClose={closeFinder} />}
        {finder === 'search' && <SearchDialog onClose={closeFinder} />}
      </div>
      {tour.isActive && <DemoTour key={tour.run} onStep={setTourTarget} onStop={tour.stop} />}
    </>
  );
}

/** Shines softly behind everything while one writes to the agent, or it works. */
function Glow() {
  // The attribute is left off entirely when idle, because data-lit="false" would still match a
  // plain attribute selector.
  const isWorking = useWork().some(({ status }) => status === 'running' || status === 'starting');
  return <div className={styles.glow} data-lit={isWorking || undefined} />;
}

/** A connection that was given up and is back starts over at home. */
function useHomeAfterDisconnect(): void {
  const ui = useUI();
  const { status } = useConnection();
  // A ref, as noting the loss needs no render. Connecting and retrying leave it alone: connected,
  // retrying, connected stays where the user was, but connected, error, connecting, connected goes
  // home once. A first connection with no loss before it moves nothing.
  const wasLost = useRef(false);
  useEffect(() => {
    if (status === 'disconnected' || status === 'error') wasLost.current = true;
    if (status !== 'connected' || !wasLost.current) return;
    wasLost.current = false;
    ui.setActiveSidebarItem('home');
  }, [status, ui]);
}
