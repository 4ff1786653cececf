import { app } from 'electron';
import { resourceFile } from './paths';

/** macOS forgets that this is an ordinary application when a panel opens or the screen is captured. */
export function stayInDock(): void {
  if (process.platform !== 'darwin') return;
  app.setActivationPolicy('regular');
  setDockIcon();
}

export function setDockIcon(): void {
  const icon = resourceFile('icon.png');
  if (process.platform === 'darwin' && icon) app.dock?.setIcon(icon);
}
