/*
 * Offers fixed row counts as buttons and swaps the last button for a text field when another
 * number is wanted. The caller holds the number; only whether the field is open is kept here.
 * Typed text passes through readCount, which drops non-digits and caps the result, so "12a" gives
 * 12, "900" gives 500 and an empty field gives 0.
 */
import { useEffect, useRef, useState } from 'react';
import styles from './row-count-picker.module.css';

const ROW_COUNT_OPTIONS = [5, 10, 15, 25];
const MOST = 500;

interface Props {
  value: number;
  onChange: (count: number) => void;
  disabled?: boolean;
  size?: 'sm' | 'md';
  options?: readonly number[];
}

/** Some usual numbers of rows, and a field for any other. */
export function RowCountPicker({
  value,
  onChange,
  disabled,
  size = 'sm',
  options = ROW_COUNT_OPTIONS,
}: Props) {
  // Read at mounting only: a number outside the options opens the field at once.
  const [isCustom, setIsCustom] = useState(!options.includes(value));

  // Zero is allowed while typing but not on leaving, when 5 takes its place. The second check
  // repeats value < 1 because value is still the old number here.
  const leaveField = () => {
    if (value < 1) onChange(5);
    if (value < 1 || options.includes(value)) setIsCustom(false);
  };
  return (
    <fieldset className={styles.picker} data-size={size} disabled={disabled} aria-label="Rows">
      {options.map((count) => (
        <button
          key={count}
          type="button"
          aria-pressed={!isCustom && count === value}
          onClick={() => {
            setIsCustom(false);
            onChange(count);
          }}
        >
          {count}
        </button>
      ))}
      {isCustom ? (
        <CustomField value={value} onChange={onChange} onLeave={leaveField} />
      ) : (
        <button
          type="button"
          title="Custom row count"
          aria-label="Custom row count"
          onClick={() => setIsCustom(true)}
        >
          …
        </button>
      )}
    </fieldset>
  );
}

interface FieldProps extends Pick<Props, 'value' | 'onChange'> {
  onLeave: () => void;
}

function CustomField({ value, onChange, onLeave }: FieldProps) {
  const field = useRef<HTMLInputElement>(null);
  // What is typed takes the place of what stands there.
  useEffect(() => {
    // The field is mounted anew each time it opens, so running once is enough.
    field.current?.focus();
    field.current?.select();
  }, []);
  return (
    <input
      ref={field}
      inputMode="numeric"
      aria-label="Custom row count"
      placeholder="#"
      value={value || ''}
      onChange={(event) => onChange(readCount(event.target.value))}
      onBlur={onLeave}
    />
  );
}

/** Whatever isn't a digit is passed over. */
export const readCount = (text: string) => Math.min(Number(text.replace(/\D/g, '')), MOST);
