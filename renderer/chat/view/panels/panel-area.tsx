/*
 * Renders the panels beside the chat, with at most one of them visible. The active sidebar item
 * and those visited before decide what is mounted; a kept panel is hidden, not removed, so its
 * state survives. Each gets the same host object, through which it can close itself or send a
 * prompt.
 */
import { useMemo, useState } from 'react';
import { type SidebarItemId, useUI, useUIState } from '../../../app/ui-state';
import { capitalizeFirst, useChat } from '../../core';
import { type PanelHost, type PanelId, panels } from './panels';
import styles from './panels.module.css';

const ids = Object.keys(panels) as PanelId[];

/** The panel that is open, and those that live on behind it. */
export function PanelArea() {
  const { activeSidebarItem } = useUIState();
  const host = usePanelHost();
  const mounted = useMountedPanels(activeSidebarItem);
  return mounted.map((id) => (
    <section
      key={id}
      className={styles.panel}
      aria-label={capitalizeFirst(id)}
      data-panel={id}
      hidden={id !== activeSidebarItem}
    >
      <div className={styles.dragStrip} />
      {panels[id].render(host)}
    </section>
  ));
}

function useMountedPanels(active: SidebarItemId): readonly PanelId[] {
  const [visited, setVisited] = useState<readonly SidebarItemId[]>([]);
  // Setting state during render makes React start over at once; the includes check keeps that from
  // looping.
  if (!visited.includes(active)) setVisited([...visited, active]);
  return mountedPanels(active, visited);
}

/**
 * With meetings and geo visited and home active, meetings alone remains, since geo lives only
 * while open.
 */
export function mountedPanels(active: SidebarItemId, visited: readonly SidebarItemId[]) {
  return ids.filter(
    (id) => id === active || (panels[id].lifetime === 'kept' && visited.includes(id)),
  );
}

function usePanelHost(): PanelHost {
  const ui = useUI();
  const { send } = useChat();
  const { skillsTab, pendingMeetingId } = useUIState();
  return useMemo(
    () => ({
      close: () => ui.setActiveSidebarItem('home'),
      openSettings: ui.openSettings,
      sendMessage: (prompt) => {
        ui.setActiveSidebarItem('chat');
        void send(prompt);
      },
      skillsTab,
      pendingMeetingId,
      onPendingMeetingConsumed: ui.forgetPendingMeeting,
    }),
    [ui, send, skillsTab, pendingMeetingId],
  );
}
