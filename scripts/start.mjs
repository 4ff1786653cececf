import { ensureBuilt, ensurePackages, fail, readArguments, say } from './setup.mjs';

const HELP = `npm start [-- options]   builds what has changed and opens the application

  --fresh     begin anew: forget what the local services have kept
  --log       show the application's log here, not in ~/.tindral/desktop.log
  --help      show this

Settings (environment or .env file)
  SUPABASE_URL, SUPABASE_ANON_KEY, TINDRAL_API_URL   use the hosted services, not the local ones
  ANTHROPIC_API_KEY                                  connect the local services to a real model
  TINDRAL_SHELL=chromium                             open windows with Chromium, not Electron
  TINDRAL_ENABLE_CDP=1                               let a browser driver attach on port 9222`;

const options = readArguments(HELP, ['--fresh', '--log']);
ensurePackages();
await ensureBuilt();
const { chooseShell, lastLines, launch } = await import('./shell.mjs');
const { hostedServicesConfigured, startLocalServices } = await import('./local-services.mjs');

const useHosted = hostedServicesConfigured();
const shell = chooseShell();
if (process.platform === 'linux' && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) {
  const { ensureDisplay } = await import('./run-app.mjs');
  await ensureDisplay();
  say(
    'There is no screen here: the window opens on a virtual one. See TINDRAL_ENABLE_CDP in --help.',
  );
}
const env = { ...process.env };
/** @type {(() => void) | undefined} */
let stopServices;
if (!useHosted) {
  const fresh = options.includes('--fresh');
  const { addresses, stop } = await startLocalServices({ fresh });
  if (!stop && fresh) fail('The application is open. Quit it first, then begin anew.');
  stopServices = stop;
  env.SUPABASE_URL = addresses.supabaseUrl;
  env.SUPABASE_ANON_KEY = addresses.anonKey;
  env.TINDRAL_API_URL = addresses.apiUrl;
  env.TINDRAL_WEB_URL = addresses.webUrl;
  say(
    stop
      ? 'Using local services. Sign in with demo@tindral.local and the password tindral-demo.'
      : 'The application is open already: its window comes to the front.',
  );
}

const showLog = options.includes('--log');
const application = launch(shell, { env, showLog });
application.once('exit', (code, signal) => {
  stopServices?.();
  if (code === 0) process.exit();
  if (!showLog) console.error(lastLines());
  console.error(`The application ended with ${signal ?? `code ${code}`}.`);
  process.exit(code ?? 1);
});
