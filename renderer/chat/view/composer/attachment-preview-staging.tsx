/*
 * Lists the staged attachments, each with a button that passes its id to `onRemove`. It holds no
 * state: the list shrinks only when the caller passes a shorter `staged`. An image is shown by its
 * preview with a caption, a document by its ending, name and size.
 */
import { X } from 'lucide-react';
import { endingOf, formatFileSize, type StagedAttachment } from '../../core';
import { FileEnding } from '../media/file-ending';
import styles from './attachments.module.css';

interface Props {
  staged: readonly StagedAttachment[];
  onRemove: (id: string) => void;
}

/** What goes with the next message: the pictures, then the document. */
export function AttachmentPreviewStaging({ staged, onRemove }: Props) {
  // Split by kind and joined again below, which keeps the order of staging within each kind:
  // document A, image B, image C are shown as B, C, A.
  const images = staged.filter(({ kind }) => kind === 'image');
  const documents = staged.filter(({ kind }) => kind === 'file');
  return (
    <ul className={styles.staging} aria-label="Attachments">
      {[...images, ...documents].map(({ id, kind, file, preview }) => (
        <li key={id} data-kind={kind}>
          {kind === 'image' ? (
            <>
              <img src={preview} alt={file.name} title={file.name} />
              <span className={styles.caption} aria-hidden>
                {file.name}
              </span>
            </>
          ) : (
            <>
              <FileEnding ending={endingOf(file.name)} />
              <span className={styles.name}>{file.name}</span>
              <span className={styles.size}>{formatFileSize(file.size)}</span>
            </>
          )}
          <button
            type="button"
            aria-label={`Remove ${file.name}`}
            title="Remove"
            onClick={() => onRemove(id)}
          >
            <X aria-hidden />
          </button>
        </li>
      ))}
    </ul>
  );
}
