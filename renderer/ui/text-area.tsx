import { type ComponentProps, type CSSProperties, useId } from 'react';
import { FieldLabel } from './field-label';
import styles from './text-field.module.css';

interface Props extends Omit<ComponentProps<'textarea'>, 'onChange'> {
  /** Shown above the field. A field without one is named by its placeholder. */
  label?: string;
  /** A line of help below the field. */
  hint?: string;
  onChange: (text: string) => void;
}

/** A field of several lines, `rows` at least. It grows with its text, up to where it scrolls. */
export function TextArea({ label, hint, onChange, className = '', rows = 4, ...rest }: Props) {
  const id = useId();
  const style = { ...rest.style, '--rows': rows } as CSSProperties;
  return (
    <div className={`${styles.field} ${className}`}>
      {label && <FieldLabel htmlFor={id}>{label}</FieldLabel>}
      <textarea
        aria-label={label ? undefined : rest.placeholder}
        aria-describedby={hint ? `${id}-hint` : undefined}
        {...rest}
        id={id}
        rows={rows}
        style={style}
        className={`${styles.input} ${styles.area}`}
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
