import { X } from 'lucide-react';
import { type ReactNode, useId, useRef } from 'react';
import styles from './drawer.module.css';
import { IconButton } from './icon-button';
import { useLayer } from './use-layer';

interface Props {
  open: boolean;
  onClose: () => void;
  title: string;
  /** What the cross is called. */
  closeLabel?: string;
  /** In pixels; a narrow window may allow less. */
  width?: number;
  children: ReactNode;
  /** The buttons at the foot, the main one last. */
  actions?: ReactNode;
}

/** Details at the right side. What lies beside it stays usable; Escape and the cross close it. */
export function Drawer({ open, ...props }: Props) {
  return open ? <OpenDrawer {...props} /> : null;
}

function OpenDrawer({
  onClose,
  title,
  closeLabel = 'Close',
  width = 440,
  children,
  actions,
}: Omit<Props, 'open'>) {
  const drawer = useRef<HTMLElement>(null);
  const titleId = useId();
  useLayer(drawer, onClose);
  // It stays in its panel's place in the page, so that it hides together with the panel.
  return (
    <section
      ref={drawer}
      className={styles.drawer}
      style={{ width: `min(${width}px, 100vw - 72px)` }}
      role="dialog"
      aria-labelledby={titleId}
      tabIndex={-1}
    >
      <header className={styles.head}>
        <h2 id={titleId}>{title}</h2>
        <IconButton label={closeLabel} onClick={onClose}>
          <X />
        </IconButton>
      </header>
      <div className={styles.content}>{children}</div>
      {actions && <footer className={styles.actions}>{actions}</footer>}
    </section>
  );
}
