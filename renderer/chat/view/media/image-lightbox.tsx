/*
 * Shows an image in a Radix dialog that is open for as long as it is mounted. It keeps no state of
 * its own, so the caller has to stop drawing it when `onClose` is called.
 */
import { X } from 'lucide-react';
import { Dialog } from 'radix-ui';
import { useFocusReturn } from '../../../ui';
import styles from './media.module.css';

interface Props {
  src: string;
  alt?: string;
  onClose: () => void;
}

/** One image over the whole window. Escape, the cross and a press beside the image close it. */
export function ImageLightbox({ src, alt = 'Full size image', onClose }: Props) {
  // A press on the image has the image as its target, not the content around it, and so doesn't
  // close.
  return (
    <Dialog.Root open onOpenChange={onClose}>
      <Dialog.Portal>
        <Dialog.Overlay className={styles.backdrop} />
        <Dialog.Content
          className={styles.lightbox}
          aria-describedby={undefined}
          {...useFocusReturn()}
          onClick={({ target, currentTarget }) => target === currentTarget && onClose()}
        >
          <Dialog.Title className={styles.title}>{alt}</Dialog.Title>
          <img src={src} alt={alt} />
          <Dialog.Close className={styles.close} aria-label="Close">
            <X aria-hidden />
          </Dialog.Close>
        </Dialog.Content>
      </Dialog.Portal>
    </Dialog.Root>
  );
}
