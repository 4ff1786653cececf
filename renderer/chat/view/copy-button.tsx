import { Check, Copy } from 'lucide-react';
import { useEffect, useState } from 'react';
import styles from './small-button.module.css';

const COPIED_MS = 2_000;

/** Copies a text and says so for a moment. */
export function CopyButton({ text, label }: { text: string; label: string }) {
  const [copies, setCopies] = useState(0);
  const isCopied = copies > 0;

  useEffect(() => {
    if (copies === 0) return;
    const timer = setTimeout(() => setCopies(0), COPIED_MS);
    return () => clearTimeout(timer);
  }, [copies]);

  const copy = () => {
    setCopies((before) => before + 1);
    void copyText(text);
  };
  return (
    <button
      type="button"
      className={styles.button}
      data-tone={isCopied ? 'success' : undefined}
      aria-label={label}
      onClick={copy}
    >
      {isCopied ? <Check aria-hidden /> : <Copy aria-hidden />}
      <span aria-live="polite">{isCopied ? 'Copied' : 'Copy'}</span>
    </button>
  );
}

async function copyText(text: string): Promise<void> {
  try {
    await navigator.clipboard.writeText(text);
  } catch {
    // The page may not use the clipboard; the main process always may.
    window.api.copyToClipboard(text);
  }
}
