import { app, protocol } from 'electron';

/** What the platform must be told before it is ready. */
export function preparePlatform(): void {
  protocol.registerSchemesAsPrivileged([
    { scheme: 'media', privileges: { secure: true, stream: true } },
  ]);
  if (!app.isPackaged && process.env.TINDRAL_ENABLE_CDP === '1') {
    app.commandLine.appendSwitch('remote-debugging-port', process.env.TINDRAL_CDP_PORT || '9222');
  }
  if (process.platform === 'linux' && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) {
    app.disableHardwareAcceleration();
  }
}
