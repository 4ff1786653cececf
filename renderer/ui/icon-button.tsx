import type { ComponentProps } from 'react';
import styles from './icon-button.module.css';
import { Tooltip } from './tooltip';

interface Props extends ComponentProps<'button'> {
  /** The button's name, for its tooltip and for screen readers. */
  label: string;
  tooltipSide?: 'top' | 'right' | 'bottom' | 'left';
}

/** A square button that holds one icon. */
export function IconButton({ label, tooltipSide, className = '', ...rest }: Props) {
  return (
    <Tooltip text={label} side={tooltipSide}>
      <button
        type="button"
        aria-label={label}
        {...rest}
        className={`${styles.button} ${className}`}
      />
    </Tooltip>
  );
}
