/*
 * Draws a dropdown menu and its rows on Radix. `Menu` wraps the caller's trigger and shows its
 * children in a portal; `MenuItem` must stand inside it, as Radix's item needs the menu's context.
 * Radix itself keeps whether the menu is open, so the caller holds no state for it.
 */
import { Check } from 'lucide-react';
import { DropdownMenu as Radix } from 'radix-ui';
import type { ReactElement, ReactNode } from 'react';
import list from './floating-list.module.css';
import styles from './menu.module.css';
import { keepTakenFocus } from './use-focus-return';

interface MenuProps {
  /** The button that opens the menu. */
  trigger: ReactElement;
  children: ReactNode;
  align?: 'start' | 'center' | 'end';
  side?: 'top' | 'right' | 'bottom' | 'left';
}

/**
 * Not modal: the page beside an open menu can still be clicked and scrolled.
 */
export function Menu({ trigger, children, align = 'end', side = 'bottom' }: MenuProps) {
  return (
    <Radix.Root modal={false}>
      <Radix.Trigger asChild>{trigger}</Radix.Trigger>
      <Radix.Portal>
        <Radix.Content
          className={`${list.list} ${styles.menu}`}
          align={align}
          side={side}
          sideOffset={6}
          collisionPadding={8}
          onCloseAutoFocus={keepTakenFocus}
        >
          {children}
        </Radix.Content>
      </Radix.Portal>
    </Radix.Root>
  );
}

interface ItemProps {
  onSelect: () => void;
  icon?: ReactNode;
  danger?: boolean;
  disabled?: boolean;
  /** Among places to go to, the one that is open. */
  isCurrent?: boolean;
  children: ReactNode;
}

/**
 * `onSelect` and `disabled` reach Radix through `rest`; Radix closes the menu after a choice and
 * passes over a disabled row.
 */
export function MenuItem({ icon, danger, isCurrent, children, ...rest }: ItemProps) {
  return (
    <Radix.Item
      {...rest}
      className={`${list.row} ${styles.item}`}
      data-danger={danger || undefined}
      aria-current={isCurrent || undefined}
    >
      {icon}
      {children}
      {isCurrent && <Check className={styles.tick} aria-hidden />}
    </Radix.Item>
  );
}
