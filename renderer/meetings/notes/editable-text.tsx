import { type KeyboardEvent, useEffect, useEffectEvent, useState } from 'react';
import { useSettled } from '../../app/timers';
import styles from './editable-text.module.css';

interface Props {
  /** Its name for screen readers. */
  label: string;
  value: string;
  onChange: (text: string) => void;
  placeholder?: string;
  autoFocus?: boolean;
}

const PAUSE_MS = 800;

/**
 * A line of text that is edited where it stands. A pause in typing saves it, as Enter, leaving it and
 * quitting do; Escape brings back what was there before.
 */
export function EditableText(props: Props) {
  return <Editable {...props} />;
}

/** The same for several lines, which Enter begins. */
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
  const [typed, setDraft] = useState<{ text: string; of: string; before: string }>();
  // A text that changes from outside ends what was begun on the one before.
  const draft = typed?.of === value || typed?.text === value ? typed : undefined;
  const text = draft?.text ?? value;

  const save = (next: string) => {
    if (next !== value) onChange(next);
  };
  const end = (next: string) => {
    setDraft(undefined);
    save(next);
  };
  const saveDraft = useEffectEvent(() => save(text));
  const isPausing = useSettled(text, PAUSE_MS) === text;
  useEffect(() => {
    if (isPausing) saveDraft();
  }, [isPausing]);
  useEffect(() => {
    const onLeave = () => saveDraft();
    window.addEventListener('pagehide', onLeave);
    return () => {
      window.removeEventListener('pagehide', onLeave);
      saveDraft();
    };
  }, []);

  const onKeyDown = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    if (event.nativeEvent.isComposing) return;
    const isEnd = event.key === 'Enter' && !hasLines;
    const isUndone = event.key === 'Escape' && draft !== undefined;
    if (!isEnd && !isUndone) return;
    // The field keeps the focus: without it the keyboard would be back at the top of the page.
    event.preventDefault();
    end(isEnd ? text : draft!.before);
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
          before: draft?.before ?? value,
        })
      }
      onKeyDown={onKeyDown}
      onBlur={() => end(text)}
    />
  );
}
