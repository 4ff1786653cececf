/*
 * Passes its text to `useCopy` and changes icon, tone and wording for as long as that hook reports
 * something as copied. The label stays the same throughout; the change of wording sits in a polite
 * live region for screen readers.
 */
import { Check, Copy } from 'lucide-react';
import { useCopy } from '../../app/use-copy';
import styles from './small-button.module.css';

/** Copies a text and says so for a moment. */
export function CopyButton({ text, label }: { text: string; label: string }) {
  const { copied, copy } = useCopy();
  const isCopied = copied !== undefined;
  return (
    <button
      type="button"
      className={styles.button}
      data-tone={isCopied ? 'success' : undefined}
      aria-label={label}
      onClick={() => copy(text)}
    >
      {isCopied ? <Check aria-hidden /> : <Copy aria-hidden />}
      <span aria-live="polite">{isCopied ? 'Copied' : 'Copy'}</span>
    </button>
  );
}
