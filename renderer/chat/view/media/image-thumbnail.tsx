/*
 * Draws an attached image as a button that opens it in a lightbox. A preview carried by the
 * attachment wins over the stored file, whose address is looked up by hash and extension. While
 * that lookup runs the button stands empty at its known size.
 */
import { ImageOff } from 'lucide-react';
import { type CSSProperties, useState } from 'react';
import type { AttachmentRef } from '../../core';
import { ImageLightbox } from './image-lightbox';
import styles from './media.module.css';
import { useMediaUrl } from './use-media-url';

/** An image of a message. Its place is known before it has loaded, so that nothing jumps. */
export function ImageThumbnail({ attachment }: { attachment: AttachmentRef }) {
  const { hash, ext, preview, fileName, width, height } = attachment;
  // Hooks can't be called conditionally, so an empty hash is what makes this one skip the lookup.
  const stored = useMediaUrl(preview ? '' : hash, ext);
  const [isFailed, setIsFailed] = useState(false);
  const [isOpen, setIsOpen] = useState(false);
  const src = preview ?? stored;
  const size =
    width && height ? ({ '--width': width, '--height': height } as CSSProperties) : undefined;

  // Undefined means still looking and has to pass; null means not found.
  if (src === null || isFailed) {
    return (
      <span className={styles.missing} style={size}>
        <ImageOff aria-hidden />
        Image unavailable
      </span>
    );
  }
  return (
    <>
      <button
        type="button"
        className={styles.thumbnail}
        style={size}
        aria-label={`Open ${fileName ?? 'image'}`}
        onClick={() => setIsOpen(true)}
      >
        {src && <img src={src} alt={fileName ?? 'Image'} onError={() => setIsFailed(true)} />}
      </button>
      {isOpen && src && <ImageLightbox src={src} alt={fileName} onClose={() => setIsOpen(false)} />}
    </>
  );
}
