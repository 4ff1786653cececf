import type { ComponentProps, MouseEvent } from 'react';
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
  const isBusy = busy !== false;
  return (
    <button
      {...rest}
      type={type}
      // A disabled button would lose the keyboard's focus, and with it the user's place.
      disabled={disabled && !isBusy}
      className={`${styles.button} ${className}`}
      data-variant={variant}
      data-size={size}
      data-busy={isBusy || undefined}
      {...(isBusy && { 'aria-disabled': true, onClick: ignoreClick })}
    >
      {isBusy ? (
        <>
          <RingSpinner size="sm" variant="inherit" />
          {busy}
        </>
      ) : (
        children
      )}
    </button>
  );
}

/** Neither the button's own action nor, from a submit button, its form's. */
export function ignoreClick(event: MouseEvent) {
  event.preventDefault();
  event.stopPropagation();
}
