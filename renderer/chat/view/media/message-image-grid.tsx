import { type AttachmentRef, isImage } from '../../core';
import { FileAttachmentBubble } from './file-attachment-bubble';
import { ImageThumbnail } from './image-thumbnail';
import styles from './media.module.css';

/** What is attached to a message: its images side by side, then everything else. */
export function MessageImageGrid({ attachments }: { attachments: readonly AttachmentRef[] }) {
  const shown = attachments.filter(({ kind, mimeType }) => kind || mimeType);
  const images = shown.filter(isImage);
  const files = shown.filter((attachment) => !isImage(attachment));
  return (
    <>
      {images.length > 0 && (
        <div className={styles.images} data-count={images.length > 1 ? 'many' : 'one'}>
          {images.map((attachment, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: attachments stay as they were sent
            <ImageThumbnail key={index} attachment={attachment} />
          ))}
        </div>
      )}
      {files.map((attachment, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: attachments stay as they were sent
        <FileAttachmentBubble key={index} attachment={attachment} />
      ))}
    </>
  );
}
