/*
 * Draws an attachment as a button that downloads it, or as a note that the file is gone.
 * `useMediaUrl` decides between the two, and what `useFileDownload` has to say appears below the
 * button.
 */
import { Download } from 'lucide-react';
import { type AttachmentRef, formatFileSize } from '../../core';
import { FileEnding } from './file-ending';
import styles from './media.module.css';
import { useFileDownload } from './use-file-download';
import { useMediaUrl } from './use-media-url';

/** A document of a message. A press copies it into the user's Downloads folder. */
export function FileAttachmentBubble({ attachment }: { attachment: AttachmentRef }) {
  const { hash, ext, fileName, fileSize } = attachment;
  const { download, message } = useFileDownload();
  // Only null means gone: with undefined the button is still drawn.
  if (useMediaUrl(hash, ext) === null) {
    return (
      <div className={styles.file} data-missing>
        <FileEnding ending={ext} />
        File no longer available
      </div>
    );
  }
  // The status element stays even without a message, since screen readers announce changes in one
  // that is already there. A size of 0 is shown too.
  return (
    <div>
      <button
        type="button"
        className={styles.file}
        title="Click to download"
        disabled={!hash}
        onClick={() => void download(attachment)}
      >
        <FileEnding ending={ext} />
        <span className={styles.name}>{fileName || `file.${ext}`}</span>
        {fileSize !== undefined && <small>· {formatFileSize(fileSize)}</small>}
        <Download aria-hidden />
      </button>
      <div className={styles.notice} role="status">
        {message}
      </div>
    </div>
  );
}
