import { app } from 'electron';
import { captureErrors, startAnalytics } from './analytics';
import { initializeDeals } from './deals';
import { startMeetingDetectors } from './meetings/detection';
import { migrateLegacyGatewayAuth } from './shell/legacy-credentials';
import { registerProtocol, setupDeepLinkHandlers, setupSingleInstance } from './shell/link-scheme';
import { useLoginShellPath } from './shell/login-shell-path';
import { isQuitting } from './shell/quitting';
import { registerUtilityChannels } from './shell/utility-channels';
import { getMainWindow, showMainWindow } from './shell/window';
import { startAgent, startAuthProxy } from './steps/agent';
import { preparePlatform } from './steps/platform';
import { preparePersonaFiles, prepareSignIn, refreshOnResume } from './steps/sign-in';
import { tearDown } from './steps/tear-down';
import { openMainWindow, registerPermissionsSetup, showWindowOnActivation } from './steps/window';
import { startUpdates } from './updates';

preparePlatform.beforeReady();
captureErrors();

if (setupSingleInstance()) {
  // The running instance has heard of this launch; nothing else may happen in this one.
  app.quit();
} else {
  registerProtocol();
  registerUtilityChannels();
  tearDown.register();
  void app.whenReady().then(startUp);
}

/** Each step ends before the next begins, and none that fails keeps the window from showing. */
async function startUp(): Promise<void> {
  const steps = [
    preparePlatform.whenReady,
    prepareSignIn,
    startAnalytics,
    preparePersonaFiles,
    openMainWindow,
    useLoginShellPath,
    migrateLegacyGatewayAuth,
    startAuthProxy,
    startAgent,
    registerPermissionsSetup,
    showMainWindow,
    setupDeepLinkHandlers,
    initializeDeals,
    startUpdates,
    startMeetingDetectors,
    refreshOnResume,
    showWindowOnActivation,
  ];
  for (const step of steps) {
    // Told to quit meanwhile: start nothing that would outlive us.
    if (isQuitting()) return;
    try {
      await step();
    } catch (error) {
      console.error(`Start-up went on without ${step.name}:`, error);
    }
  }
  // Unseen, it would only keep the next launch from opening a window.
  if (!getMainWindow()) app.quit();
}
