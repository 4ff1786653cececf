import { useEffect, useState } from 'react';
import { messageOf } from '../../../../bridge/message-of';
import type { AttachmentRef } from '../../core';

const SAVED_MS = 3_000;
const FAILED_MS = 4_000;

export function useFileDownload() {
  const [notice, setNotice] = useState<{ text: string; forMs: number }>();
  useEffect(() => {
    if (!notice) return;
    const timer = setTimeout(() => setNotice(undefined), notice.forMs);
    return () => clearTimeout(timer);
  }, [notice]);

  const download = async ({ hash, ext, fileName }: AttachmentRef) => {
    const answer = await window.api
      .mediaDownload(hash, ext, fileName || `file.${ext}`)
      .catch((error) => ({ success: false as const, error: messageOf(error) }));
    setNotice(
      answer.success
        ? { text: '✅ Saved to Downloads folder', forMs: SAVED_MS }
        : { text: `❌ Download failed: ${answer.error || 'Unknown error'}`, forMs: FAILED_MS },
    );
  };
  return { download, message: notice?.text ?? null };
}
