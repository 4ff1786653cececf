import { ensureBuilt, ensurePackages, say } from './setup.mjs';

const HELP = `npm start [-- options]   builds what has changed and opens the application

  --fresh     begin anew: forget what the local services have kept
  --log       show the application's log here, not in ~/.tindral/desktop.log
  --help      show this

Settings (environment or .env file)
  SUPABASE_URL, SUPABASE_ANON_KEY, TINDRAL_API_URL   use the hosted services, not the local ones
  ANTHROPIC_API_KEY                                  connect the local services to a real model
  TINDRAL_SHELL=chromium                             open windows with Chromium, not Electron
  TINDRAL_ENABLE_CDP=1                               let a browser driver attach on port 9222`;

const options = process.argv.slice(2);
const unknown = options.find((option) => !['--fresh', '--log', '--help'].includes(option));
if (unknown) {
  console.error(`There is no option ${unknown}.\n\n${HELP}`);
  process.exit(2);
}
if (options.includes('--help')) {
  console.log(HELP);
  process.exit(0);
}

ensurePackages();
await ensureBuilt();
const { chooseShell, lastLines, launch } = await import('./shell.mjs');
const { hostedServicesConfigured, startLocalServices } = await import('./local-services.mjs');

const shell = chooseShell();
if (process.platform === 'linux' && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) {
  const { ensureDisplay } = await import('./run-app.mjs');
  await ensureDisplay();
  say(
    'There is no screen here: the window opens on a virtual one. See TINDRAL_ENABLE_CDP in --help.',
  );
}
const env = { ...process.env };
/** @type {{ stop: () => void } | undefined} */
let services;
if (!hostedServicesConfigured()) {
  const { addresses, stop } = await startLocalServices({ fresh: options.includes('--fresh') });
  services = { stop };
  env.SUPABASE_URL = addresses.supabaseUrl;
  env.SUPABASE_ANON_KEY = addresses.anonKey;
  env.TINDRAL_API_URL = addresses.apiUrl;
  env.TINDRAL_WEB_URL = addresses.webUrl;
  say('Using local services. Sign in with demo@tindral.local and the password tindral-demo.');
}

const showLog = options.includes('--log');
const application = launch(shell, { env, showLog });
application.once('exit', (code, signal) => {
  services?.stop();
  if (code === 0) process.exit();
  if (!showLog) console.error(lastLines());
  console.error(`The application ended with ${signal ?? `code ${code}`}.`);
  process.exit(code ?? 1);
});
