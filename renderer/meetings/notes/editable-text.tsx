import { type KeyboardEvent, useState } from 'react';
import styles from './editable-text.module.css';

interface Props {
  /** Its name for screen readers. */
  label: string;
  value: string;
  onChange: (text: string) => void;
  placeholder?: string;
  autoFocus?: boolean;
}

/** A line of text that is edited where it stands: Enter and leaving it save it, Escape doesn't. */
export function EditableText(props: Props) {
  return <Editable {...props} />;
}

/** The same for several lines: only leaving it saves it. */
export function EditableTextarea(props: Omit<Props, 'autoFocus'>) {
  return <Editable {...props} hasLines />;
}

function Editable({
  label,
  value,
  onChange,
  placeholder,
  autoFocus,
  hasLines = false,
}: Props & { hasLines?: boolean }) {
  const [draft, setDraft] = useState<{ text: string; of: string }>();
  // A text that changes from outside ends what was begun on the one before.
  const text = draft?.of === value ? draft.text : value;

  const commit = () => {
    setDraft(undefined);
    if (text !== value) onChange(text);
  };
  const onKeyDown = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    if (event.nativeEvent.isComposing) return;
    const isEnd = event.key === 'Enter' && !hasLines;
    const isUndone = event.key === 'Escape' && draft !== undefined;
    if (!isEnd && !isUndone) return;
    // The field keeps the focus: without it the keyboard would be back at the top of the page.
    event.preventDefault();
    if (isEnd) commit();
    else setDraft(undefined);
  };
  return (
    <textarea
      // biome-ignore lint/a11y/noAutofocus: only where the user has just made it
      autoFocus={autoFocus}
      className={styles.text}
      rows={1}
      aria-label={label}
      placeholder={placeholder}
      value={text}
      onChange={({ target }) =>
        setDraft({
          text: hasLines ? target.value : target.value.replace(/\s*\n\s*/g, ' '),
          of: value,
        })
      }
      onKeyDown={onKeyDown}
      onBlur={commit}
    />
  );
}
