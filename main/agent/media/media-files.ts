import { createHash } from 'node:crypto';

/** The media types that messages may carry, and how their stored files end. */
export const MIME_TO_EXT: Record<string, string> = {
  'image/png': 'png',
  'image/jpeg': 'jpg',
  'image/gif': 'gif',
  'image/webp': 'webp',
  'application/pdf': 'pdf',
  'text/csv': 'csv',
  'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet': 'xlsx',
  'application/vnd.openxmlformats-officedocument.wordprocessingml.document': 'docx',
};

/** An attachment's name in the store: what it holds decides, so equal files are one. */
export function mediaFileName(bytes: Uint8Array, mimeType: string): string {
  const hash = createHash('sha256').update(bytes).digest('hex');
  return `${hash}.${MIME_TO_EXT[mimeType] ?? 'bin'}`;
}
