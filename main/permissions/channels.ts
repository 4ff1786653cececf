/*
 * Connects the permission channels to one `MacPermissions`, or to fixed answers where there is
 * none.
 */
import { handle } from '../shell/channels';
import { MacPermissions } from './mac-permissions';
import { macSystem } from './mac-system';

/** Only macOS asks its users; elsewhere everything is granted, and there are no settings to open. */
export function registerPermissionChannels(): void {
  // One instance serves every call, because it remembers between them, such as that Python can't
  // tell the bounds.
  const mac = process.platform === 'darwin' ? new MacPermissions(macSystem) : undefined;
  const granted = {
    microphone: 'granted',
    screenRecording: 'granted',
    accessibility: 'granted',
    notifications: 'granted',
  };
  // Without `mac` the optional call yields undefined, and the value after `??` answers.
  handle('permissions:check', () => mac?.getPermissionStatus() ?? granted);
  handle('permissions:request', (kind) => mac?.request(kind) ?? { success: true });
  handle('permissions:open-settings', (kind) => mac?.openSettings(kind) ?? { success: false });
  handle('permissions:get-settings-bounds', () => mac?.getSystemSettingsBounds() ?? null);
  handle(
    'permissions:position-settings',
    (...place) => mac?.positionSystemSettingsWindow(...place) ?? false,
  );
}
