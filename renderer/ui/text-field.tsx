import { type ComponentProps, useId } from 'react';
import { FieldLabel } from './field-label';
import styles from './text-field.module.css';

interface Props extends Omit<ComponentProps<'input'>, 'onChange'> {
  /** Shown above the field. A field without one is named by its placeholder. */
  label?: string;
  /** A line of help below the field. */
  hint?: string;
  /** What is wrong with the text, in place of the hint. */
  error?: string;
  onChange: (text: string) => void;
}

/** Without an end, a browser takes years of six digits, which no date can be made of. */
const LAST_DATES: Record<string, string> = {
  date: '9999-12-31',
  'datetime-local': '9999-12-31T23:59',
};

export function TextField({ label, hint, error, onChange, className = '', ...rest }: Props) {
  const id = useId();
  const line = error ?? hint;
  return (
    <div className={`${styles.field} ${className}`}>
      {label && <FieldLabel htmlFor={id}>{label}</FieldLabel>}
      <input
        aria-label={label ? undefined : rest.placeholder}
        aria-describedby={line ? `${id}-hint` : undefined}
        aria-invalid={error ? true : undefined}
        max={LAST_DATES[rest.type ?? '']}
        {...rest}
        id={id}
        className={styles.input}
        onChange={(event) => onChange(event.target.value)}
      />
      {line && (
        <p className={styles.hint} id={`${id}-hint`} role={error ? 'alert' : undefined}>
          {line}
        </p>
      )}
    </div>
  );
}
