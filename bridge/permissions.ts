import { request, send, sig } from './define';

/** What macOS lets a program do only when the user agrees. */
export type PermissionKind = 'microphone' | 'screenRecording' | 'accessibility' | 'notifications';

/** Each is "granted" or another word of the system's. */
export type PermissionStatus = Record<PermissionKind, string>;

export interface PermissionRequestResult {
  success: boolean;
  /** The user has to decide in System Settings, which is opening. */
  openedSettings?: true;
  error?: string;
}

/** Where the window of System Settings is on the screen, in points. */
export interface SettingsWindowBounds {
  x: number;
  y: number;
  width: number;
  height: number;
}

export const permissions = {
  check: request('permissions:check', sig<() => PermissionStatus>()),
  request: request('permissions:request', sig<(kind: PermissionKind) => PermissionRequestResult>()),
  openSettings: request(
    'permissions:open-settings',
    sig<(kind: PermissionKind) => { success: boolean; error?: string }>(),
  ),
  getSettingsBounds: request(
    'permissions:get-settings-bounds',
    sig<() => SettingsWindowBounds | null>(),
  ),
  positionSettings: request(
    'permissions:position-settings',
    sig<(x: number, y: number, width: number, height: number) => boolean>(),
  ),
  complete: send('permissions:setup-complete'),
  dismiss: send('permissions:setup-dismiss'),
  showSetup: send('permissions:show-setup'),
  setIgnoreMouse: send('permissions:set-ignore-mouse', sig<(ignore: boolean) => void>()),
};
