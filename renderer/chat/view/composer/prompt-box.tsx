import { ArrowUp } from 'lucide-react';
import type { KeyboardEvent, ReactNode } from 'react';
import { Tooltip } from '../../../ui';
import styles from './prompt-box.module.css';

interface Props {
  id: string;
  label: string;
  text: string;
  placeholder: string;
  onChange: (text: string) => void;
  onSubmit: () => void;
  disabled?: boolean;
  /** Takes the place of the button that sends. */
  action?: ReactNode;
}

/** A field that grows with its text. Enter sends, Shift+Enter begins a new line. */
export function PromptBox({
  id,
  label,
  text,
  placeholder,
  onChange,
  onSubmit,
  disabled = false,
  action,
}: Props) {
  const canSend = !disabled && text.trim() !== '';
  return (
    <div className={styles.box} data-disabled={disabled || undefined}>
      <textarea
        id={id}
        className={styles.input}
        rows={1}
        aria-label={label}
        placeholder={placeholder}
        value={text}
        disabled={disabled}
        onChange={(event) => onChange(event.target.value)}
        onKeyDown={(event) => {
          if (!isSendKey(event)) return;
          event.preventDefault();
          onSubmit();
        }}
      />
      {action ?? (
        <Tooltip text="Send" side="top">
          <button
            type="button"
            id={`${id.replace(/-input$/, '')}-send`}
            className={styles.send}
            aria-label="Send message"
            disabled={!canSend}
            onClick={onSubmit}
          >
            <ArrowUp aria-hidden />
          </button>
        </Tooltip>
      )}
    </div>
  );
}

/** While an input method composes a word, Enter is its own. */
export function isSendKey({
  key,
  shiftKey,
  nativeEvent,
}: Pick<KeyboardEvent, 'key' | 'shiftKey'> & { nativeEvent: { isComposing: boolean } }): boolean {
  return key === 'Enter' && !shiftKey && !nativeEvent.isComposing;
}
