import { app } from 'electron';
import { migrateLegacyGatewayAuth } from './agent/gateway/legacy-credentials';
import { startAnalytics } from './analytics';
import { initializeDeals } from './deals';
import { startMeetingDetectors } from './meetings/detection';
import { askLoginShell, useLoginShellPath } from './shell/login-shell-path';
import { isQuitting } from './shell/quitting';
import { registerUtilityChannels } from './shell/utility-channels';
import { getMainWindow, showMainWindow } from './shell/window';
import { setupDeepLinkHandlers } from './sign-in/deep-links';
import { startAgent, startAuthProxy } from './steps/agent';
import { prepareEnvironment } from './steps/environment';
import { preparePersonaFiles, prepareSignIn, refreshOnResume } from './steps/sign-in';
import { tearDown } from './steps/tear-down';
import { openMainWindow, registerPermissionsSetup, showWindowOnActivation } from './steps/window';
import { startUpdates } from './updates';

registerUtilityChannels();
tearDown.register();
askLoginShell();

/** Each step ends before the next begins, and none that fails keeps the window from showing. */
export async function startUp(): Promise<void> {
  const steps = [
    prepareEnvironment,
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
