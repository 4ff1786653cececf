import { AlertDialog } from 'radix-ui';
import type { ReactNode } from 'react';
import { useIsLate } from '../app/timers';
import { Banner } from './banner';
import { Button } from './button';
import styles from './dialog.module.css';
import { useFocusReturn } from './use-focus-return';

interface Props {
  open: boolean;
  /** The question: "Delete this list?" */
  title: string;
  /** What follows from a yes. */
  children?: ReactNode;
  /** What the yes does: "Delete". */
  confirmLabel: string;
  /** What a no does, where that says more than "Cancel": "Keep editing". */
  cancelLabel?: string;
  danger?: boolean;
  /** What is being done ("Deleting..."). Until it is over, or takes long, the question stays. */
  busy?: string | false;
  /** Why it failed, in a sentence for the user. */
  error?: string | null;
  onConfirm: () => void;
  onCancel: () => void;
}

/** Asks before something that can't be undone. Escape cancels; a click beside it does nothing. */
export function ConfirmDialog({
  open,
  title,
  children,
  confirmLabel,
  cancelLabel = 'Cancel',
  danger = false,
  busy = false,
  error,
  onConfirm,
  onCancel,
}: Props) {
  const focusReturn = useFocusReturn();
  const isLate = useIsLate(busy !== false);
  const isLocked = busy !== false && !isLate;
  return (
    <AlertDialog.Root open={open} onOpenChange={(next) => !next && !isLocked && onCancel()}>
      <AlertDialog.Portal>
        <AlertDialog.Overlay className={styles.overlay} />
        <AlertDialog.Content
          className={styles.dialog}
          {...focusReturn}
          {...(!children && { 'aria-describedby': undefined })}
        >
          <AlertDialog.Title className={styles.title}>{title}</AlertDialog.Title>
          {children && (
            <AlertDialog.Description asChild>
              <div className={styles.question}>{children}</div>
            </AlertDialog.Description>
          )}
          {error && (
            <Banner tone="error" className={styles.error}>
              {error}
            </Banner>
          )}
          <footer className={styles.actions}>
            <AlertDialog.Cancel asChild>
              <Button disabled={isLocked}>{isLate ? 'Close' : cancelLabel}</Button>
            </AlertDialog.Cancel>
            {/* No Radix action: that one closes the dialog before the work is done. */}
            <Button variant={danger ? 'danger' : 'primary'} busy={busy} onClick={onConfirm}>
              {confirmLabel}
            </Button>
          </footer>
        </AlertDialog.Content>
      </AlertDialog.Portal>
    </AlertDialog.Root>
  );
}
