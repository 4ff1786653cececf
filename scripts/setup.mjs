// What every command needs before it can do its work: packages, a built application, a browser and a
// display. Plain Node, since it runs before there are any packages.
import { spawn, spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import {
  accessSync,
  constants,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { delimiter, dirname, join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';

export const root = join(dirname(fileURLToPath(import.meta.url)), '..');
const path = (/** @type {string[]} */ ...parts) => join(root, ...parts);

export function say(/** @type {string} */ line) {
  console.log(`» ${line}`);
}

/**
 * What the command was called with. A wrong argument, or a call for help, ends it here.
 * @param {string} help
 * @param {string[]} options those it knows besides --help; one that takes a value ends in "="
 * @param {{ takesWords?: boolean }} [more]
 */
export function readArguments(help, options, { takesWords = false } = {}) {
  const given = process.argv.slice(2);
  const isKnown = (/** @type {string} */ word) =>
    [...options, '--help'].some((option) =>
      option.endsWith('=') ? word.startsWith(option) : word === option,
    ) ||
    (takesWords && !word.startsWith('-'));
  const unknown = given.find((word) => !isKnown(word));
  if (unknown) {
    console.error(`There is no option ${unknown}.\n\n${help}`);
    process.exit(2);
  }
  if (given.includes('--help')) {
    console.log(help);
    process.exit(0);
  }
  return given;
}

/** Longer than any set-up takes. */
const LEFT_BEHIND_MS = 15 * 60_000;

/**
 * Sets something up while no other command does: two installations at once leave nothing whole.
 * @template T
 * @param {() => T | Promise<T>} work
 * @returns {Promise<T>}
 */
export async function inTurn(work, file = path('setup.lock')) {
  for (let isTold = false; !takeLock(file); await setTimeout(200)) {
    if (!isTold) say('Another command is setting the application up: waiting for it…');
    isTold = true;
  }
  const release = () => rmSync(file, { force: true });
  process.once('exit', release);
  try {
    return await work();
  } finally {
    process.off('exit', release);
    release();
  }
}

function takeLock(/** @type {string} */ file) {
  try {
    writeFileSync(file, String(process.pid), { flag: 'wx' });
  } catch (error) {
    // Where nothing can be written, nothing can be spoilt.
    if (/** @type {NodeJS.ErrnoException} */ (error).code !== 'EEXIST') return true;
    try {
      const isHeld = isAlive(Number(readFileSync(file, 'utf8')));
      if (!isHeld || Date.now() - statSync(file).mtimeMs > LEFT_BEHIND_MS) rmSync(file);
    } catch {
      // Given back meanwhile.
    }
    return false;
  }
  return true;
}

export function isAlive(/** @type {number} */ pid) {
  try {
    return process.kill(pid, 0);
  } catch {
    return false;
  }
}

/** Fails where nothing can be kept: what comes later would fail in ways that explain less. */
export function tryFolder(/** @type {string} */ folder) {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  accessSync(folder, constants.W_OK);
  const trial = join(folder, `trial-${process.pid}`);
  try {
    writeFileSync(trial, Buffer.alloc(4096));
  } finally {
    rmSync(trial, { force: true });
  }
}

/** Installs the locked packages when they are missing or the lock has changed. */
export function ensurePackages() {
  checkNode();
  const stamp = path('node_modules', '.installed');
  const lock = hash(readFileSync(path('package-lock.json')));
  // npm writes it last. Without a network npm 10 installs nothing, and yet says that all went well.
  const isWhole = () => existsSync(path('node_modules', '.package-lock.json'));
  if (isWhole() && existsSync(stamp) && readFileSync(stamp, 'utf8') === lock) return;
  tryFolder(root);
  say('Installing packages…');
  const npm = process.platform === 'win32' ? 'npm.cmd' : 'npm';
  const { status } = spawnSync(npm, ['ci', '--no-audit', '--no-fund', '--loglevel=error'], {
    cwd: root,
    stdio: ['ignore', 'ignore', 'inherit'],
    shell: process.platform === 'win32',
  });
  if (status !== 0 || !isWhole())
    fail('The packages could not be installed. Is the network there?');
  writeFileSync(stamp, lock);
}

function checkNode() {
  const { engines } = JSON.parse(readFileSync(path('package.json'), 'utf8'));
  const parts = (/** @type {string} */ version) => (version.match(/\d+/g) ?? []).map(Number);
  const [major = 0, minor = 0] = parts(engines.node);
  const [ownMajor = 0, ownMinor = 0] = parts(process.versions.node);
  if (ownMajor > major || (ownMajor === major && ownMinor >= minor)) return;
  fail(`This needs Node ${major}.${minor} or newer; here is Node ${process.versions.node}.`);
}

const SOURCES = ['main', 'bridge', 'renderer', 'standins', 'resources', 'scripts/build.mjs'];

/** Builds the application when any of its sources has changed since the last build. */
export async function ensureBuilt() {
  const stamp = path('dist', '.built');
  const state = hash(
    [...SOURCES, 'package-lock.json'].flatMap((name) => listing(path(name))).join('\n'),
  );
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === state) return;
  tryFolder(root);
  say('Building…');
  // A build that is broken off must not pass for the one before it.
  rmSync(stamp, { force: true });
  // In a process of its own: the bundler changes its environment, which is not to reach what follows.
  if ((await runNode(['scripts/build.mjs'])) !== 0) fail('The application could not be built.');
  mkdirSync(path('dist'), { recursive: true });
  writeFileSync(stamp, state);
}

/** @returns {string[]} a line for each file below a path, which changes when the file does */
function listing(/** @type {string} */ entry) {
  const stats = statSync(entry, { throwIfNoEntry: false });
  if (!stats) return [];
  if (!stats.isDirectory()) return [`${entry} ${stats.size} ${stats.mtimeMs}`];
  return readdirSync(entry)
    .sort()
    .filter((name) => name !== 'node_modules')
    .flatMap((name) => listing(join(entry, name)));
}

function hash(/** @type {string | Buffer} */ content) {
  return createHash('sha256').update(content).digest('hex');
}

/** @returns {string | undefined} */
function findProgram(/** @type {string[]} */ ...names) {
  for (const folder of (process.env.PATH ?? '').split(delimiter)) {
    const found = names.map((name) => join(folder, name)).find((file) => existsSync(file));
    if (found) return found;
  }
}

const BROWSERS = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'];
const MAC_BROWSER = '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome';

/** @returns {string | undefined} the Chromium that windows are opened with */
export function findBrowser() {
  return (
    process.env.TINDRAL_CHROMIUM ||
    findProgram(...BROWSERS) ||
    (existsSync(MAC_BROWSER) ? MAC_BROWSER : undefined)
  );
}

/** Makes sure that there is a browser to open windows with, and a display to open them on. */
export function ensureBrowser() {
  const problem = tryBrowser();
  if (problem) fail(problem);
}

/** @returns {string | undefined} what the user can do when it isn't possible */
export function tryBrowser() {
  const missing = findBrowser() ? [] : ['chromium'];
  const headless = process.platform === 'linux' && !process.env.DISPLAY;
  if (headless && !findProgram('Xvfb')) missing.push('xvfb');
  const problem = missing.length > 0 ? tryToInstall(missing) : undefined;
  // The application looks for it too, in fewer places.
  process.env.TINDRAL_CHROMIUM = findBrowser() ?? '';
  return problem;
}

/** Makes sure that this machine can write down what is said in a meeting. */
export function ensureSpeech() {
  const missing = missingForSpeech();
  const problem = missing.length > 0 && tryToInstall(missing);
  if (problem) fail(problem);
}

/** Does so where it can; what can't be had is needed by recordings only. */
export function trySpeech() {
  const missing = process.platform === 'linux' ? missingForSpeech() : [];
  const problem = missing.length > 0 && tryToInstall(missing);
  if (problem) say(`Recorded meetings can't be written down on this machine. ${problem}`);
}

/** @returns {string[]} the packages that it takes */
function missingForSpeech() {
  return [
    ...(findProgram('ffmpeg') ? [] : ['ffmpeg']),
    ...(findProgram(RECOGNISER) ? [] : ['pocketsphinx', 'pocketsphinx-en-us']),
  ];
}

const RECOGNISER = 'pocketsphinx_continuous';

/**
 * Names what takes the place of whisper-cli where that isn't installed with its model.
 * @returns {NodeJS.ProcessEnv}
 */
export function speechEnv() {
  return findProgram(RECOGNISER) ? { TINDRAL_WHISPER_DIR: path('standins', 'whisper') } : {};
}

/** @returns {string | undefined} what the user can do when it isn't possible */
function tryToInstall(/** @type {string[]} */ names) {
  const command = `apt-get install -y --no-install-recommends ${names.join(' ')}`;
  const lacks = `This machine lacks ${names.join(' and ')}.`;
  if (!findProgram('apt-get')) return `${lacks} Please install it, then try again.`;
  if (process.getuid?.() !== 0) return `${lacks} Please run: sudo ${command}`;
  say(`Installing ${names.join(' and ')}…`);
  const run = (/** @type {string} */ line) =>
    spawnSync('sh', ['-c', line], { stdio: ['ignore', 'ignore', 'pipe'], encoding: 'utf8' });
  run('apt-get update');
  const { status, stderr } = run(`DEBIAN_FRONTEND=noninteractive ${command}`);
  return status === 0 ? undefined : `${stderr}\nInstalling failed. Please run: ${command}`;
}

/** @returns {never} */
export function fail(/** @type {string} */ message) {
  console.error(message);
  process.exit(1);
}

/**
 * Runs a Node program of ours to its end.
 * @param {string[]} args
 * @param {import('node:child_process').SpawnOptions} [options]
 * @returns {Promise<number>} its exit code
 */
export function runNode(args, options = {}) {
  return new Promise((resolve, reject) => {
    const child = spawn(process.execPath, args, { cwd: root, stdio: 'inherit', ...options });
    child.once('error', reject);
    child.once('exit', (code, signal) => resolve(code ?? (signal ? 1 : 0)));
  });
}
