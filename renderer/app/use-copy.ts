import { useEffect, useState } from 'react';

const COPIED_MS = 2_000;

/** Copies texts to the clipboard; `copied` is the last one, for as long as that is worth a word. */
export function useCopy() {
  const [last, setLast] = useState<{ text: string }>();

  useEffect(() => {
    if (!last) return;
    const timer = setTimeout(() => setLast(undefined), COPIED_MS);
    return () => clearTimeout(timer);
  }, [last]);

  const copy = (text: string) => {
    setLast({ text });
    void copyText(text);
  };
  return { copied: last?.text, copy };
}

async function copyText(text: string): Promise<void> {
  try {
    await navigator.clipboard.writeText(text);
  } catch {
    // The page may not use the clipboard; the main process always may.
    window.api.copyToClipboard(text);
  }
}
