/*
 * Draws a search box whose text lives with the parent: `onChange` hands over each edit, and the
 * parent must give it back as `value`. `onSearch` gets the text later, once typing has paused for
 * `delayMs`. One timer in `useDelayed` serves both `soon` and `now`, so Enter or a clearing
 * cancels the search that typing had planned and runs its own at once.
 */
import { Search, X } from 'lucide-react';
import { type KeyboardEvent, useEffect, useRef } from 'react';
import { IconButton } from './icon-button';
import styles from './search-field.module.css';
import fields from './text-field.module.css';

interface Props {
  id?: string;
  /** The field's name for screen readers. */
  label: string;
  placeholder?: string;
  value: string;
  /** Called on every change of the text. */
  onChange: (text: string) => void;
  /** Called once typing has paused, and at once on Enter and when the text is cleared. */
  onSearch?: (text: string) => void;
  delayMs?: number;
}

export function SearchField({
  id,
  label,
  placeholder = label,
  value,
  onChange,
  onSearch,
  delayMs = 300,
}: Props) {
  const input = useRef<HTMLInputElement>(null);
  const search = useDelayed(onSearch, delayMs);

  const clear = () => {
    onChange('');
    search.now('');
    input.current?.focus();
  };
  const onKeyDown = (event: KeyboardEvent) => {
    // During composition Enter and Escape belong to the input method: an Enter that accepts a word
    // must not search.
    if (event.nativeEvent.isComposing) return;
    if (event.key === 'Enter') {
      event.preventDefault();
      search.now(value);
    } else if (event.key === 'Escape' && value) {
      event.preventDefault();
      clear();
    }
  };
  return (
    <search className={styles.field}>
      <Search aria-hidden />
      <input
        ref={input}
        id={id}
        type="search"
        className={fields.input}
        aria-label={label}
        placeholder={placeholder}
        spellCheck={false}
        value={value}
        onChange={(event) => {
          onChange(event.target.value);
          search.soon(event.target.value);
        }}
        onKeyDown={onKeyDown}
      />
      {value && (
        <IconButton label="Clear search" className={styles.clear} onClick={clear}>
          <X />
        </IconButton>
      )}
    </search>
  );
}

/** Calls the newest `action` once the texts have stopped coming. */
function useDelayed(action: ((text: string) => void) | undefined, delayMs: number) {
  const newest = useRef(action);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  // Has no dependency list, so it runs after every render: a timer started under an earlier render
  // still calls the latest handler.
  useEffect(() => {
    newest.current = action;
  });
  // A search still waiting when the field goes away is dropped, not run.
  useEffect(() => () => clearTimeout(timer.current), []);

  const now = (text: string) => {
    clearTimeout(timer.current);
    newest.current?.(text);
  };
  const soon = (text: string) => {
    clearTimeout(timer.current);
    timer.current = setTimeout(() => newest.current?.(text), delayMs);
  };
  return { now, soon };
}
