import { Kept } from '../../app/in-sight';
import { type SidebarItemId, useUIState } from '../../app/ui-state';
import { useVisited } from '../../app/views';
import { DragStrip } from '../../ui';
import { panels } from './panels';
import styles from './panels.module.css';

/** The panel that is open, and those that live on behind it. */
export function PanelArea() {
  const { activeSidebarItem } = useUIState();
  return mountedPanels(activeSidebarItem, useVisited(activeSidebarItem)).map(
    ([id, { label, Component }]) => (
      <Kept
        as="main"
        key={id}
        className={styles.panel}
        aria-label={label}
        data-panel={id}
        // Takes the focus when what had it is gone.
        tabIndex={-1}
        hidden={id !== activeSidebarItem}
      >
        <DragStrip />
        <Component />
      </Kept>
    ),
  );
}

export function mountedPanels(active: SidebarItemId, visited: readonly SidebarItemId[]) {
  return Object.entries(panels).filter(
    ([id, { lifetime }]) => id === active || (lifetime === 'kept' && visited.includes(id)),
  );
}
