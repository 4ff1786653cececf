import { join } from 'node:path';
import type { WireAttachment } from '../../../bridge/agent';
import { decodeText } from '../../../bridge/shared/decode-text';
import { mediaFileName } from './media-files';

/** What a message says about the files that come with it: text in full, others by their place. */
export function describeFiles(files: WireAttachment[], mediaDir: string): string {
  return files.map((file) => `\n\n${describeFile(file, mediaDir)}`).join('');
}

function describeFile({ mimeType, fileName, content }: WireAttachment, mediaDir: string): string {
  const label = fileName || mimeType;
  if (typeof content !== 'string') return `[Attached file: ${label} — could not read content]`;
  const bytes = Buffer.from(content, 'base64');
  if (mimeType === 'text/csv' || mimeType === 'text/plain') {
    const text = decodeText(bytes);
    const fence = fenceFor(text);
    return `[Attached: ${label}]\n${fence}\n${text}\n${fence}`;
  }
  const path = join(mediaDir, mediaFileName(bytes, mimeType));
  const size = `${Math.round(bytes.length / 1024)} KB`;
  return `[Attached file: ${label}]\nFile saved at: ${path}\n(${size}, ${mimeType})`;
}

/** Longer than any fence in the text, which could otherwise end the block and speak for the user. */
function fenceFor(text: string): string {
  const longest = Math.max(0, ...(text.match(/`{3,}/g) ?? []).map((run) => run.length));
  return '`'.repeat(Math.max(3, longest + 1));
}
