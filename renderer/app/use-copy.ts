import { usePassing } from './timers';

const COPIED_MS = 2_000;

/** Copies texts to the clipboard; `copied` is the last one, for as long as that is worth a word. */
export function useCopy() {
  const [copied, showCopied] = usePassing<string>(COPIED_MS);
  const copy = (text: string) => {
    showCopied(text);
    void copyText(text);
  };
  return { copied, copy };
}

async function copyText(text: string): Promise<void> {
  try {
    await navigator.clipboard.writeText(text);
  } catch {
    // The page may not use the clipboard; the main process always may.
    window.api.copyToClipboard(text);
  }
}
