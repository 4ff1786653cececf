import { app, protocol } from 'electron';

/** What lets a recording hear the computer's sound, where it is not so by itself. */
const SYSTEM_SOUND: Partial<Record<NodeJS.Platform, [string, string]>> = {
  // The newer way needs a permission of its own, which only a packaged application can ask for.
  darwin: ['disable-features', 'MacCatapLoopbackAudioForScreenShare'],
  linux: ['enable-features', 'PulseaudioLoopbackForScreenShare'],
};

/** What the platform must be told before it is ready. */
export function preparePlatform(): void {
  protocol.registerSchemesAsPrivileged([
    { scheme: 'media', privileges: { secure: true, stream: true } },
  ]);
  if (!app.isPackaged && process.env.TINDRAL_ENABLE_CDP === '1') {
    app.commandLine.appendSwitch('remote-debugging-port', process.env.TINDRAL_CDP_PORT || '9222');
  }
  const systemSound = SYSTEM_SOUND[process.platform];
  if (systemSound) app.commandLine.appendSwitch(...systemSound);
  // Windows shows notifications only of programs that it knows; an installer would name ours.
  if (process.platform === 'win32' && !app.isPackaged) app.setAppUserModelId(process.execPath);
  if (process.platform === 'linux' && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) {
    app.disableHardwareAcceleration();
  }
}
