import { Tooltip as Radix } from 'radix-ui';
import type { FocusEvent, ReactElement } from 'react';
import styles from './tooltip.module.css';

interface Props {
  /** Nothing shows without one. */
  text: string;
  side?: 'top' | 'right' | 'bottom' | 'left';
  /** The one element that the tooltip names. */
  children: ReactElement;
}

export function Tooltip({ text, side = 'bottom', children }: Props) {
  return (
    <Radix.Provider delayDuration={500} disableHoverableContent>
      <Radix.Root>
        <Radix.Trigger asChild onFocus={onlyForKeys}>
          {children}
        </Radix.Trigger>
        {text && (
          <Radix.Portal>
            <Radix.Content
              className={styles.tooltip}
              side={side}
              sideOffset={6}
              collisionPadding={8}
              onEscapeKeyDown={passOn}
            >
              {text}
            </Radix.Content>
          </Radix.Portal>
        )}
      </Radix.Root>
    </Radix.Provider>
  );
}

/** A closed window gives the focus back to its button: for whoever used the mouse that is no reason to name it. */
function onlyForKeys(event: FocusEvent): void {
  if (!event.currentTarget.matches(':focus-visible')) event.preventDefault();
}

/** An Escape closes the tooltip, but was meant for what is under it: a dialog, or the working agent. */
function passOn(event: KeyboardEvent): void {
  const { target } = event;
  event.stopImmediatePropagation();
  // What lies next under it listens from the next frame on.
  requestAnimationFrame(() =>
    setTimeout(() => target?.dispatchEvent(new KeyboardEvent(event.type, event))),
  );
}
