import { app } from 'electron';
import { captureErrors } from './analytics/error-hooks';
import { registerProtocol, setupSingleInstance } from './shell/link-scheme';
import { preparePlatform } from './steps/platform';

preparePlatform();
captureErrors();

if (setupSingleInstance()) {
  // The running instance has heard of this launch; nothing else may happen in this one.
  app.quit();
} else {
  registerProtocol();
  // Most of the program is read while the platform gets ready: above stands only what can't wait.
  const program = import('./start-up');
  Promise.all([program, app.whenReady()]).then(
    ([{ startUp }]) => startUp(),
    (error) => {
      console.error('The application is damaged:', error);
      app.exit(1);
    },
  );
}
