import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { TextField } from '../ui';

interface Props<Value> {
  label: string;
  hint?: string;
  type: 'number' | 'time';
  value: Value;
  /** What a text stands for; undefined while it stands for nothing yet. */
  parse: (text: string) => Value | undefined;
  /** What it means to leave the field empty; without it the last value returns. */
  emptied?: Value;
  onSave: (value: Value) => void;
}

const PAUSE_MS = 800;

/** A field that saves by itself: after a pause in typing, on leaving it and when it goes away. */
export function DraftField<Value extends string | number>(props: Props<Value>) {
  const { label, hint, type, value, parse, emptied, onSave } = props;
  /** What is being typed. It may be empty or half a number; null once that is over. */
  const [draft, setDraft] = useState<string | null>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);

  const save = (isLeft: boolean) => {
    clearTimeout(timer.current);
    if (draft === null) return;
    const typed = isLeft && draft === '' ? emptied : parse(draft);
    if (typed !== undefined && typed !== value) onSave(typed);
  };
  const saveLater = useEffectEvent(save);
  useEffect(() => {
    if (draft !== null) timer.current = setTimeout(() => saveLater(false), PAUSE_MS);
    return () => clearTimeout(timer.current);
  }, [draft]);
  useEffect(() => () => saveLater(true), []);

  return (
    <TextField
      label={label}
      hint={hint}
      type={type}
      min={type === 'number' ? 0 : undefined}
      value={draft ?? String(value)}
      onChange={setDraft}
      onBlur={() => {
        save(true);
        setDraft(null);
      }}
    />
  );
}
