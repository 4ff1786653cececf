import { ArrowLeft } from 'lucide-react';
import type { ReactNode } from 'react';
import { IconButton } from './icon-button';
import styles from './panel-header.module.css';

interface Props {
  title: string;
  /** How many things the panel lists, once that is known. */
  count?: number;
  /** A sentence under the title. */
  subtitle?: ReactNode;
  /** The way back to what was shown before. */
  onBack?: () => void;
  /** Where it leads, when "Back" says too little. */
  backLabel?: string;
  /** The panel's actions, the main one last. */
  children?: ReactNode;
}

/** The head of a panel. It stays in sight while the panel scrolls, and moves the window. */
export function PanelHeader({
  title,
  count,
  subtitle,
  onBack,
  backLabel = 'Back',
  children,
}: Props) {
  return (
    <header className={styles.header}>
      {onBack && (
        <IconButton label={backLabel} className={styles.back} onClick={onBack}>
          <ArrowLeft />
        </IconButton>
      )}
      <div className={styles.text}>
        <h1>
          <span title={title}>{title}</span>
          {count !== undefined && <small>{count.toLocaleString()}</small>}
        </h1>
        {subtitle && <p>{subtitle}</p>}
      </div>
      {children && <div className={styles.actions}>{children}</div>}
    </header>
  );
}
