import { EventEmitter } from 'node:events';
import { strict } from './strict';

/** An event the listeners can cancel, as Electron hands it to them. */
export function makeEvent<T extends object>(details: T = {} as T) {
  const event = {
    ...details,
    defaultPrevented: false,
    preventDefault: () => {
      event.defaultPrevented = true;
    },
  };
  return event;
}

/** An object of Electron's that emits events; it refuses listeners of events it never emits. */
export class PlatformObject extends EventEmitter {
  constructor(owner: string, events?: readonly string[]) {
    super();
    this.setMaxListeners(0);
    if (events)
      this.on('newListener', (name: string) => {
        if (![...events, 'newListener', 'removeListener'].includes(name))
          throw new Error(`The Electron stand-in never emits "${name}" on ${owner}.`);
      });
    // biome-ignore lint/correctness/noConstructorReturn: every instance is guarded
    return strict(owner, this);
  }

  /** Emits a cancellable event; false when a listener prevented what would follow. */
  protected allows(name: string, details: object = {}, ...args: unknown[]): boolean {
    const event = makeEvent(details);
    this.emit(name, event, ...args);
    return !event.defaultPrevented;
  }
}
