import { CloudOff, RotateCw } from 'lucide-react';
import { getFriendlyErrorMessage } from '../app/friendly-errors';
import { Button } from './button';
import styles from './state-block.module.css';

interface Props {
  /** What was thrown. The user reads friendly words for it. */
  error: unknown;
  onRetry: () => void;
  /** It was tried again from here: the button that was pressed has the focus anew. */
  isRetried?: boolean;
  /** What could not be loaded, in a sentence. */
  title?: string;
}

/** Stands where something could not be loaded. */
export function LoadError({ error, onRetry, isRetried = false, title }: Props) {
  const { message, suggestion } = getFriendlyErrorMessage(error);
  return (
    <div className={styles.block} role="alert">
      <CloudOff aria-hidden />
      <p className={styles.title}>{title ?? message}</p>
      <p className={styles.text}>{title ? message : suggestion}</p>
      <div className={styles.actions}>
        <Button size="sm" autoFocus={isRetried} onClick={onRetry}>
          <RotateCw size={13} aria-hidden />
          Try again
        </Button>
      </div>
    </div>
  );
}
