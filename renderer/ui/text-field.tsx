import { type ComponentProps, useId } from 'react';
import styles from './text-field.module.css';

interface Props extends Omit<ComponentProps<'input'>, 'onChange'> {
  /** Shown above the field. A field without one is named by its placeholder. */
  label?: string;
  /** A line of help below the field. */
  hint?: string;
  onChange: (text: string) => void;
}

export function TextField({ label, hint, onChange, className = '', ...rest }: Props) {
  const id = useId();
  return (
    <div className={`${styles.field} ${className}`}>
      {label && (
        <label className={styles.label} htmlFor={id}>
          {label}
        </label>
      )}
      <input
        aria-label={label ? undefined : rest.placeholder}
        aria-describedby={hint ? `${id}-hint` : undefined}
        {...rest}
        id={id}
        className={styles.input}
        onChange={(event) => onChange(event.target.value)}
      />
      {hint && (
        <p className={styles.hint} id={`${id}-hint`}>
          {hint}
        </p>
      )}
    </div>
  );
}
