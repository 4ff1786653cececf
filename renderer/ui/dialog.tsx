import { X } from 'lucide-react';
import { Dialog as Radix } from 'radix-ui';
import type { FormEvent, ReactNode } from 'react';
import styles from './dialog.module.css';
import { IconButton } from './icon-button';
import { useFocusReturn } from './use-focus-return';

interface Props {
  open: boolean;
  onClose: () => void;
  title: string;
  /** A sentence under the title. */
  description?: string;
  children?: ReactNode;
  /** The buttons at the foot, the main one last. */
  actions?: ReactNode;
  /** Makes the dialog a form: its submit button calls this, and so does Enter in a field. */
  onSubmit?: () => void;
  /** For what needs more room than a question. */
  wide?: boolean;
  /** For what a stray click must not undo: only Escape and the cross close it. */
  staysOnOutsideClick?: boolean;
}

/**
 * A window over the page. Escape, the cross and a click beside it close it. What is marked with
 * `data-autofocus` has the focus first.
 */
export function Dialog({
  open,
  onClose,
  title,
  description,
  children,
  actions,
  onSubmit,
  wide,
  staysOnOutsideClick = false,
}: Props) {
  const focusReturn = useFocusReturn();
  const submit = (event: FormEvent) => {
    event.preventDefault();
    // For React a form around the dialog's owner holds this one, too.
    event.stopPropagation();
    onSubmit?.();
  };
  const body = (
    <>
      {children}
      {actions && <footer className={styles.actions}>{actions}</footer>}
    </>
  );
  return (
    <Radix.Root open={open} onOpenChange={(next) => !next && onClose()}>
      <Radix.Portal>
        <Radix.Overlay className={styles.overlay} />
        <Radix.Content
          className={styles.dialog}
          data-wide={wide}
          {...focusReturn}
          onOpenAutoFocus={(event) => {
            focusReturn.onOpenAutoFocus();
            // Not the first button: the Enter that opened the dialog must not press it as well.
            event.preventDefault();
            const dialog = event.currentTarget as HTMLElement;
            (dialog.querySelector<HTMLElement>('[data-autofocus]') ?? dialog).focus();
          }}
          onInteractOutside={(event) => staysOnOutsideClick && event.preventDefault()}
          {...(!description && { 'aria-describedby': undefined })}
        >
          <Radix.Title className={styles.title}>{title}</Radix.Title>
          {description && (
            <Radix.Description className={styles.description}>{description}</Radix.Description>
          )}
          {onSubmit ? <form onSubmit={submit}>{body}</form> : body}
          {/* Last, so that the way with Tab begins at what the dialog is about. */}
          <Radix.Close asChild>
            <IconButton className={styles.close} label="Close">
              <X />
            </IconButton>
          </Radix.Close>
        </Radix.Content>
      </Radix.Portal>
    </Radix.Root>
  );
}
