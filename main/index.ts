import { app } from 'electron';
import { captureErrors } from './shell/error-hooks';
import { registerProtocol, setupDeepLinkHandlers, setupSingleInstance } from './shell/link-scheme';
import { registerUtilityChannels } from './shell/utility-channels';
import { showMainWindow } from './shell/window';
import { startAgent } from './steps/agent';
import { preparePlatform } from './steps/platform';
import { preparePersonaFiles, prepareSignIn } from './steps/sign-in';
import { tearDown } from './steps/tear-down';
import { openMainWindow, registerPermissionsSetup, showWindowOnActivation } from './steps/window';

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

/** Each step ends before the next begins, and none of them can keep the window from showing. */
async function startUp(): Promise<void> {
  preparePlatform.whenReady();
  await prepareSignIn();
  await preparePersonaFiles();
  await openMainWindow();
  await startAgent();
  registerPermissionsSetup();
  showMainWindow();
  setupDeepLinkHandlers();
  showWindowOnActivation();
}
