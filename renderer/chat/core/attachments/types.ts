/** An attachment as the message that carries it records it. */
export interface AttachmentRef {
  /** Names the stored file; "" while it is being stored. */
  hash: string;
  ext: string;
  mimeType?: string;
  fileName?: string;
  /** In pixels, of images. */
  width?: number;
  height?: number;
  /** In bytes. */
  fileSize?: number;
  kind?: 'image' | 'file';
  /** The picked image itself, for as long as the page lives. */
  preview?: string;
}

/** Stored messages don't say the kind. */
export function isImage({ kind, mimeType }: AttachmentRef): boolean {
  return kind ? kind === 'image' : Boolean(mimeType?.startsWith('image/'));
}

const KB = 1024;

export function formatFileSize(bytes: number): string {
  if (bytes < KB) return `${bytes} B`;
  return bytes < KB * KB ? `${(bytes / KB).toFixed(1)} KB` : `${(bytes / KB / KB).toFixed(1)} MB`;
}
