import { X } from 'lucide-react';
import { useUI, useUIState } from '../app/ui-state';
import { Button, IconButton } from '../ui';
import styles from './notice-line.module.css';

/** Tells of what ended elsewhere, with the way there. */
export function NoticeLine() {
  const ui = useUI();
  const { notice } = useUIState();
  return (
    <div className={styles.place} role="status">
      {notice && (
        <div className={styles.notice}>
          <span>{notice.text}</span>
          {notice.action && (
            <Button
              size="sm"
              onClick={() => {
                ui.closeNotice();
                notice.action?.run();
              }}
            >
              {notice.action.label}
            </Button>
          )}
          <IconButton label="Dismiss" onClick={ui.closeNotice}>
            <X />
          </IconButton>
        </div>
      )}
    </div>
  );
}
