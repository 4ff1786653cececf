import type { ComponentProps } from 'react';
import styles from './button.module.css';
import { RingSpinner } from './ring-spinner';

interface Props extends ComponentProps<'button'> {
  variant?: 'primary' | 'secondary' | 'ghost' | 'danger' | 'link';
  size?: 'sm' | 'md' | 'lg';
  /** What the button is doing. While set, it shows this beside a spinner and can't be pressed. */
  busy?: string | false;
}

export function Button({
  variant = 'secondary',
  size = 'md',
  busy = false,
  type = 'button',
  disabled,
  className = '',
  children,
  ...rest
}: Props) {
  return (
    <button
      {...rest}
      type={type}
      disabled={disabled || busy !== false}
      className={`${styles.button} ${className}`}
      data-variant={variant}
      data-size={size}
      data-busy={busy !== false || undefined}
    >
      {busy === false ? (
        children
      ) : (
        <>
          <RingSpinner size="sm" variant="inherit" />
          {busy}
        </>
      )}
    </button>
  );
}
