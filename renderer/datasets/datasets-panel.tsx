import { useUI } from '../app/ui-state';
import { PanelHeader } from '../ui';
import { DatasetsTab } from './datasets-tab';
import styles from './list/list.module.css';

/** The datasets alone, until the accounts stand beside them. */
export function DatasetsPanel() {
  const ui = useUI();
  return (
    <div className={styles.panel}>
      <PanelHeader title="Datasets" />
      <DatasetsTab onOpenEntity={ui.openAccount} />
    </div>
  );
}
