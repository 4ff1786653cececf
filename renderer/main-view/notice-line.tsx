import { X } from 'lucide-react';
import { useEffect } from 'react';
import { useUI, useUIState } from '../app/ui-state';
import { Button, IconButton } from '../ui';
import styles from './notice-line.module.css';

const READ_MS = 8_000;

/** Tells of what ended elsewhere, with the way there. */
export function NoticeLine() {
  const ui = useUI();
  const { notice } = useUIState();
  useEffect(() => {
    if (!notice?.isPassing) return;
    const timer = setTimeout(ui.closeNotice, READ_MS);
    return () => clearTimeout(timer);
  }, [notice, ui]);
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
