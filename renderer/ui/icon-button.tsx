import type { ComponentProps } from 'react';
import { ignoreClick } from './button';
import styles from './icon-button.module.css';
import { Tooltip } from './tooltip';

interface Props extends ComponentProps<'button'> {
  /** The button's name, for its tooltip and for screen readers. */
  label: string;
  /** It can't be pressed for the moment, but keeps the focus. */
  busy?: boolean;
  tooltipSide?: 'top' | 'right' | 'bottom' | 'left';
}

/** A square button that holds one icon. */
export function IconButton({ label, busy = false, tooltipSide, className = '', ...rest }: Props) {
  return (
    <Tooltip text={label} side={tooltipSide}>
      <button
        type="button"
        aria-label={label}
        {...rest}
        {...(busy && { 'aria-disabled': true, onClick: ignoreClick })}
        className={`${styles.button} ${className}`}
      />
    </Tooltip>
  );
}
