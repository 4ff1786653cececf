import { request, send, sig } from './define';

export const window = {
  maximize: request('window:maximize', sig<() => void>()),
  restoreSidebar: request('window:restore-sidebar', sig<() => void>()),
};

export const permissions = {
  check: request('permissions:check', sig<() => unknown>()),
  request: request('permissions:request', sig<(permission: string) => unknown>()),
  complete: send('permissions:setup-complete'),
  dismiss: send('permissions:setup-dismiss'),
  showSetup: send('permissions:show-setup'),
  setIgnoreMouse: send('permissions:set-ignore-mouse', sig<(ignore: boolean) => void>()),
  getSettingsBounds: request('permissions:get-settings-bounds', sig<() => unknown>()),
  openSettings: request('permissions:open-settings', sig<(permission: string) => unknown>()),
  positionSettings: request(
    'permissions:position-settings',
    sig<(x: number, y: number, w: number, h: number) => unknown>(),
  ),
};
