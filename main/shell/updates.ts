import { handle } from './channels';

/** Without an updater there is never an update to wait for at start. */
export function registerUpdateChannels(): void {
  handle('updater:get-startup-status', () => ({ phase: 'not-available' }));
}
