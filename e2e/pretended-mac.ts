import type { BridgeApi } from '../bridge';

/**
 * Runs in a page before its own scripts: the bridge of a Mac that has allowed nothing yet, whose microphone
 * was refused before. A painted window plays System Settings; a click into it through the page's hole gives
 * the permission of the open pane.
 */
export function pretendMac(): void {
  const status = {
    microphone: 'denied',
    screenRecording: 'not-determined',
    accessibility: 'denied',
    notifications: 'not-determined',
  };
  const bounds = { x: 90, y: 90, width: 560, height: 460 };
  // As in a window without a frame that covers the screen.
  for (const [name, value] of Object.entries({ screenX: 0, screenY: 0 }))
    Object.defineProperty(window, name, { value });
  Object.defineProperty(window, 'outerWidth', { get: () => innerWidth });
  Object.defineProperty(window, 'outerHeight', { get: () => innerHeight });
  let pane: keyof typeof status | undefined;
  let isPassing = false;

  const open = (kind: keyof typeof status) => {
    pane = kind;
    const settings = document.querySelector('#settings') ?? document.createElement('div');
    settings.id = 'settings';
    settings.textContent = `System Settings: ${kind}`;
    const { x, y, width, height } = bounds;
    const place = `left: ${x}px; top: ${y}px; width: ${width}px; height: ${height - 34}px`;
    settings.setAttribute(
      'style',
      `position: fixed; z-index: -1; ${place}; padding: 24px; background: silver`,
    );
    document.body.append(settings);
  };
  document.addEventListener('click', ({ clientX, clientY }) => {
    const hit = document.elementsFromPoint(clientX, clientY).some(({ id }) => id === 'settings');
    if (pane && isPassing && hit) status[pane] = 'granted';
  });

  const permissions: Partial<BridgeApi['permissions']> = {
    check: async () => ({ ...status }),
    request: async (kind) => {
      if (kind === 'microphone') return { success: false };
      open(kind);
      return { success: false, openedSettings: true };
    },
    openSettings: async (kind) => {
      open(kind);
      return { success: true };
    },
    getSettingsBounds: async () => (pane ? { ...bounds } : null),
    positionSettings: async (x, y, width, height) => {
      Object.assign(bounds, { x, y, width, height });
      if (pane) open(pane);
      return true;
    },
    setIgnoreMouse: (ignore) => {
      isPassing = ignore;
    },
    complete: () => {
      document.title = 'complete';
    },
  };
  const user = { updateProfile: async () => ({ success: true }) };
  Object.assign(window, { api: { permissions, user } });
}
