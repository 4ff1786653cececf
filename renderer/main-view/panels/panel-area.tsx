import { Suspense } from 'react';
import { type SidebarItemId, useUIState } from '../../app/ui-state';
import { useVisited } from '../../app/views';
import { capitalizeFirst } from '../../app/words';
import { DragStrip, RingSpinner } from '../../ui';
import { type PanelId, panels } from './panels';
import styles from './panels.module.css';

const ids = Object.keys(panels) as PanelId[];

/** The panel that is open, and those that live on behind it. */
export function PanelArea() {
  const { activeSidebarItem } = useUIState();
  return mountedPanels(activeSidebarItem, useVisited(activeSidebarItem)).map((id) => {
    const { Component } = panels[id];
    return (
      <main
        key={id}
        className={styles.panel}
        aria-label={capitalizeFirst(id)}
        data-panel={id}
        // Takes the focus when what had it is gone.
        tabIndex={-1}
        hidden={id !== activeSidebarItem}
      >
        <DragStrip />
        <Suspense fallback={<RingSpinner />}>
          <Component />
        </Suspense>
      </main>
    );
  });
}

export function mountedPanels(active: SidebarItemId, visited: readonly SidebarItemId[]) {
  return ids.filter(
    (id) => id === active || (panels[id].lifetime === 'kept' && visited.includes(id)),
  );
}
