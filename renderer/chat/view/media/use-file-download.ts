/*
 * Saves an attachment through the window's bridge and holds a passing message on how that went.
 */
import { messageOf } from '../../../../bridge/shared/message-of';
import { usePassing } from '../../../app/timers';
import type { AttachmentRef } from '../../core';

const SAVED_MS = 3_000;
const FAILED_MS = 4_000;

export function useFileDownload() {
  const [message = null, tell] = usePassing<string>(SAVED_MS);

  const download = async ({ hash, ext, fileName }: AttachmentRef) => {
    // A rejected call takes the same shape as a refused one, so both end in the failure message.
    const answer = await window.api
      .mediaDownload(hash, ext, fileName || `file.${ext}`)
      .catch((error) => ({ success: false as const, error: messageOf(error) }));
    if (answer.success) tell('✅ Saved to Downloads folder');
    else tell(`❌ Download failed: ${answer.error || 'Unknown error'}`, FAILED_MS);
  };
  return { download, message };
}
