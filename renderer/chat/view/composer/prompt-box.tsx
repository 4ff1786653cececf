import { ArrowUp } from 'lucide-react';
import {
  type AriaAttributes,
  type AriaRole,
  type ClipboardEvent,
  type KeyboardEvent,
  type ReactNode,
  useRef,
} from 'react';
import { Tooltip } from '../../../ui';
import styles from './prompt-box.module.css';

interface Props {
  id: string;
  label: string;
  text: string;
  placeholder: string;
  onChange: (text: string) => void;
  onSubmit: () => void;
  /** Nothing can be written or sent now. The field keeps the focus all the same. */
  isLocked?: boolean;
  /** Gets every key first, and tells whether it used it. */
  onKeyDown?: (event: KeyboardEvent) => boolean;
  /** What the field is to something that it controls. */
  fieldProps?: AriaAttributes & { role?: AriaRole };
  /** What goes along with the text stands over it, and can be sent without any. */
  attached?: ReactNode;
  /** Buttons before and after the field. */
  before?: ReactNode;
  after?: ReactNode;
  onPaste?: (event: ClipboardEvent) => void;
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
  isLocked = false,
  onKeyDown,
  fieldProps,
  attached,
  before,
  after,
  onPaste,
  action,
}: Props) {
  const input = useRef<HTMLTextAreaElement>(null);
  const canSend = !isLocked && (text.trim() !== '' || Boolean(attached));
  const send = () => {
    // The button may be gone in a moment, and the focus with it.
    input.current?.focus();
    onSubmit();
  };
  return (
    <div className={styles.box} data-locked={isLocked || undefined}>
      {attached}
      {before}
      <textarea
        ref={input}
        {...fieldProps}
        id={id}
        className={styles.input}
        rows={1}
        aria-label={label}
        placeholder={placeholder}
        value={text}
        readOnly={isLocked}
        onChange={(event) => onChange(event.target.value)}
        onPaste={onPaste}
        onKeyDown={(event) => {
          if (onKeyDown?.(event) || !isSendKey(event)) return;
          event.preventDefault();
          onSubmit();
        }}
      />
      {after}
      {action ?? (
        <Tooltip text="Send" side="top">
          <button
            type="button"
            id={`${id.replace(/-input$/, '')}-send`}
            className={styles.send}
            aria-label="Send message"
            disabled={!canSend}
            onClick={send}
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
