import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { TextField } from '../ui';

interface Props<Value> {
  label: string;
  hint?: string;
  placeholder?: string;
  type: 'number' | 'time';
  value: Value;
  /** What a text stands for; undefined while it stands for nothing yet. */
  parse: (text: string) => Value | undefined;
  /** What it means to leave the field empty; without it the last value returns. */
  emptied?: Value;
  /** Why a value can't be. It is shown and waits: what it depends on may change. */
  refuse?: (value: Value) => string | undefined;
  onSave: (value: Value) => void;
}

const PAUSE_MS = 800;

/** A field that saves by itself: after a pause in typing, on leaving it and when it goes away. */
export function DraftField<Value extends string | number | null>(props: Props<Value>) {
  const { value, parse, emptied, refuse, onSave, ...field } = props;
  /** What is being typed. It may be empty or half a number; null once that is over. */
  const [draft, setDraft] = useState<string | null>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const isFocused = useRef(false);
  const typed = draft === null ? undefined : parse(draft);
  const problem = refuse?.(typed ?? value);

  const save = (isLeft: boolean) => {
    clearTimeout(timer.current);
    if (draft === null || problem) return;
    const next = isLeft && draft === '' ? emptied : typed;
    if (next !== undefined && next !== value) onSave(next);
    if (isLeft) setDraft(null);
  };
  const saveLater = useEffectEvent(save);
  useEffect(() => {
    if (draft !== null && !problem) {
      timer.current = setTimeout(() => saveLater(!isFocused.current), PAUSE_MS);
    }
    return () => clearTimeout(timer.current);
  }, [draft, problem]);
  useEffect(() => () => saveLater(true), []);

  return (
    <TextField
      {...field}
      error={problem}
      min={field.type === 'number' ? 0 : undefined}
      value={draft ?? String(value ?? '')}
      onChange={setDraft}
      onFocus={() => {
        isFocused.current = true;
      }}
      onBlur={() => {
        isFocused.current = false;
        save(true);
      }}
    />
  );
}
