/*
 * Takes a checkout to a running application and stays until that ends. Arguments are checked
 * first; packages, speech tools and build follow under a lock, since the modules imported after
 * them may need what they put in place. A shell is then chosen under the same lock, and an
 * environment gathered for it from this process, the speech tools, the key and, unless hosted
 * services are configured, the local ones. The application's exit decides this process's exit
 * code.
 */
import { homedir } from 'node:os';
import { join } from 'node:path';
import { inspect } from 'node:util';
import {
  ensureBuilt,
  ensurePackages,
  fail,
  inTurn,
  readArguments,
  say,
  speechEnv,
  tryFolder,
  trySpeech,
} from './setup.mjs';

const HELP = `npm start [-- options]   builds what has changed and opens the application

  --fresh     begin anew: forget what the local services have kept
  --log       show the application's log here, not in ~/.tindral/desktop.log, and each request
  --user-data-dir=FOLDER
              keep sign-in and conversations there: for a second copy beside the first
  --help      show this

Settings (environment or .env file)
  SUPABASE_URL, SUPABASE_ANON_KEY, TINDRAL_API_URL   use the hosted services, not the local ones
  ANTHROPIC_API_KEY                                  connect the local services to a real model
  TINDRAL_SHELL=chromium                             open windows with Chromium, not Electron
  TINDRAL_ENABLE_CDP=1                               let a browser driver attach on port 9222`;

process.on('uncaughtException', (/** @type {NodeJS.ErrnoException} */ error) => {
  const { code = '', syscall, path } = error;
  if (code === 'ENOSPC') fail('The disk is full. Make some room, then start again.');
  // A failed mkdir counts whatever its code; other calls count only when permission is refused or
  // the disk is read-only. An ENOENT from open, say, is printed whole below.
  if (path && (syscall === 'mkdir' || ['EACCES', 'EPERM', 'EROFS'].includes(code)))
    fail(`${path} can’t be written. Allow that, then start again.`);
  fail(inspect(error));
});
const options = readArguments(HELP, ['--fresh', '--log', '--user-data-dir=']);
await inTurn(async () => {
  ensurePackages();
  trySpeech();
  await ensureBuilt();
});
/**
 * Static imports would be loaded before the first line here runs, and so before the installation
 * and the build.
 */
const { encryptionKey } = await import('./encryption-key.mjs');
const { chooseShell, dataFolder, ensureDisplay, lastLines, launch } = await import('./shell.mjs');
const { hostedServicesConfigured, servicesEnv, startLocalServices } = await import(
  './local-services.mjs'
);

const showLog = options.includes('--log');
const useHosted = hostedServicesConfigured();
const folder = await dataFolder();
for (const kept of [folder, join(homedir(), '.tindral')]) tryFolder(kept);
/**
 * Locked again, because choosing may download Electron or install Chromium.
 */
const shell = await inTurn(() => chooseShell(folder));
shell.args.push(...options.filter((option) => option.startsWith('--user-data-dir=')));
if (process.platform === 'linux' && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) {
  await ensureDisplay();
  say(
    'There is no screen here: the window opens on a virtual one. See TINDRAL_ENABLE_CDP in --help.',
  );
}
/**
 * Copied only after the shell is chosen: trying Chromium sets TINDRAL_CHROMIUM in process.env,
 * which an earlier copy would lack.
 */
const env = { ...process.env, ...speechEnv() };
env.TINDRAL_ENCRYPTION_KEY ||= encryptionKey();
if (!useHosted) {
  const fresh = options.includes('--fresh');
  const services = await startLocalServices({ fresh, showRequests: showLog });
  const { isOwn, addresses } = services;
  if (!isOwn && fresh) fail('The application is open. Quit it first, then begin anew.');
  Object.assign(env, servicesEnv(services));
  say(
    isOwn
      ? 'Using local services. Sign in with demo@tindral.local and the password tindral-demo.'
      : 'Using the local services of the application that is open already.',
  );
  if (isOwn) say(`What campaigns send arrives at ${addresses.webUrl}/mailbox.`);
}

const application = launch(shell, { env, showLog });
// After a signal the code is null: SIGKILL is reported by name and gives exit code 1.
application.once('exit', (code, signal) => {
  if (code === 0) process.exit();
  if (!showLog) console.error(lastLines());
  console.error(`The application ended with ${signal ?? `code ${code}`}.`);
  process.exit(code ?? 1);
});
