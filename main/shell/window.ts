import type { BrowserWindow } from 'electron';
import type { ChannelEvent } from './channels';

const mainWindow: BrowserWindow | null = null;
export function getMainWindow(): BrowserWindow | null {
  return mainWindow;
}
export function isOwnPage(_event: ChannelEvent): boolean {
  return mainWindow !== null;
}
