/*
 * Ties the end of the application to Electron's events. Closing the last window quits except on
 * macOS, and `before-quit` then runs the steps that stop the services. `register` is called once,
 * while start-up loads, so a quit during start-up is handled too.
 */
import { app } from 'electron';
import { getGatewayClient } from '../agent/gateway/gateway-client';
import { cleanupProxySecret } from '../agent/gateway/gateway-config';
import { stopGateway } from '../agent/gateway/gateway-process';
import { getTindralStateDir } from '../agent/state-dir';
import { endAnalytics } from '../analytics';
import { stopMeetingDetectors } from '../meetings/detection';
import { stopPrograms } from '../meetings/recording/programs';
import { setQuitting } from '../shell/quitting';
import { cancelPendingUpdate } from '../updates';
import { forgetAuthProxy, getAuthProxy } from './agent';

export const tearDown = { register };

function register(): void {
  app.on('window-all-closed', () => {
    if (process.platform !== 'darwin') app.quit();
  });
  app.on('before-quit', run);
  // `stopGateway` has then usually run already, so it must bear a second call.
  app.on('quit', () => stopGateway());
}

/** Ends what outlives a window. A step that fails, or whose service never started, is only skipped. */
function run(): void {
  // Comes first, so that start-up begins no further step while the services are being stopped.
  setQuitting();
  const steps = [
    endAnalytics,
    stopMeetingDetectors,
    cancelPendingUpdate,
    () => getGatewayClient().disconnect(),
    stopGateway,
    stopProxy,
    forgetSecret,
    stopPrograms,
  ];
  for (const step of steps) {
    // Catches only what a step throws at once; nothing here waits for a promise, so `stopProxy`
    // handles its own rejection.
    try {
      step();
    } catch (error) {
      console.debug('[before-quit] step skipped:', error);
    }
  }
}

function stopProxy(): void {
  getAuthProxy()
    ?.stop()
    .catch((error) => console.error('[auth-proxy] stop error:', error));
  forgetAuthProxy();
}

function forgetSecret(): void {
  cleanupProxySecret(getTindralStateDir());
}
