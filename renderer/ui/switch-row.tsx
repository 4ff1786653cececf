import { Switch } from 'radix-ui';
import { type ReactNode, useId } from 'react';
import styles from './switch-row.module.css';

interface Props {
  label: string;
  /** A line of help below the label. */
  hint?: ReactNode;
  checked: boolean;
  onChange: (checked: boolean) => void;
  disabled?: boolean;
}

export function SwitchRow({ label, hint, checked, onChange, disabled }: Props) {
  const id = useId();
  return (
    <div className={styles.row} data-disabled={disabled || undefined}>
      <div className={styles.text}>
        <label htmlFor={id}>{label}</label>
        {hint && <p id={`${id}-hint`}>{hint}</p>}
      </div>
      <Switch.Root
        id={id}
        className={styles.switch}
        aria-describedby={hint ? `${id}-hint` : undefined}
        checked={checked}
        // A disabled button would lose the keyboard's focus, and with it the user's place.
        aria-disabled={disabled || undefined}
        onCheckedChange={(next) => !disabled && onChange(next)}
      >
        <Switch.Thumb className={styles.thumb} />
      </Switch.Root>
    </div>
  );
}
