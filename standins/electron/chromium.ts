import { type ChildProcess, type StdioOptions, spawn } from 'node:child_process';
import {
  accessSync,
  constants,
  lstatSync,
  mkdirSync,
  readlinkSync,
  rm,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { hostname } from 'node:os';
import { delimiter, join } from 'node:path';

type Answer = { resolve(result: never): void; reject(error: Error): void };

export interface Chromium {
  /** Sends a DevTools command, to the browser itself or to one page's session. */
  send<T = unknown>(method: string, params?: object, sessionId?: string): Promise<T>;
  /** Opens another window without browser controls; it appears as a new page. */
  openWindow(): void;
  close(): Promise<void>;
}

interface Options {
  profile: string;
  switches: string[];
  onEvent(method: string, params: never, sessionId?: string): void;
  onExit(): void;
}

/**
 * The page of a window that isn't in use yet. Its address names the window: Chromium puts it into
 * the class that the window system knows the window by.
 */
const emptyPage = (name: string) => `data:text/html,<title>${name}</title>`;
export const emptyPageName = (url: string) => /^data:text\/html,<title>(w\d+)</.exec(url)?.[1];
/** New windows start where nobody sees them, and are moved when they are shown. */
const placing = ['--window-position=-16000,0', '--window-size=600,800'];

const quiet = [
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-domain-reliability',
  '--disable-sync',
  '--disable-quic',
  // It would load a page that failed once more, in the middle of what the application loads next.
  '--disable-auto-reload',
  '--disable-extensions',
  '--disable-default-apps',
  '--disable-breakpad',
  '--disable-session-crashed-bubble',
  '--hide-crash-restore-bubble',
  '--disable-backgrounding-occluded-windows',
  '--metrics-recording-only',
  '--password-store=basic',
  '--use-mock-keychain',
  '--disable-features=Translate,MediaRouter,OptimizationHints,AutofillServerCommunication',
];

/** Starts the machine's Chromium with one hidden window. It ends when this process does. */
export function startChromium({ profile, switches, onEvent, onExit }: Options): Chromium {
  const executable = findChromium();
  const granted = ['--auto-accept-this-tab-capture', '--autoplay-policy=no-user-gesture-required'];
  const common = joinFeatures([...openProfile(profile), ...granted, ...switches]);
  const answers = new Map<number, Answer>();
  let lastId = 0;
  let windows = 1;
  let ended = false;

  // Over a pipe, Chromium notices the end of this process, however it comes, and quits.
  const launch = (name: string) => {
    const page = `--app=${emptyPage(name)}`;
    const stdio: StdioOptions = ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'];
    return spawn(executable, [...common, '--remote-debugging-pipe', ...placing, page], { stdio });
  };
  const child = launch('w1');
  const input = child.stdio[3] as NodeJS.WritableStream;
  const output = child.stdio[4] as NodeJS.ReadableStream;
  input.on('error', () => {});
  output.on('error', () => {});
  readMessages(output, ({ id, method, params, sessionId, result, error }) => {
    if (id === undefined) return onEvent(method, params, sessionId);
    const answer = answers.get(id);
    answers.delete(id);
    if (error) answer?.reject(new Error(error.message));
    else answer?.resolve(result as never);
  });

  const exited = new Promise<void>((resolve) => {
    const end = (error?: Error) => {
      if (ended) return;
      ended = true;
      if (error) console.error(`Chromium can't be started: ${error.message}`);
      for (const { reject } of answers.values()) reject(new Error('Chromium has ended'));
      answers.clear();
      resolve();
      onExit();
    };
    child.on('error', end);
    child.on('exit', () => end());
  });

  return {
    send: (method, params = {}, sessionId) =>
      new Promise((resolve, reject) => {
        if (ended) return reject(new Error('Chromium has ended'));
        answers.set(++lastId, { resolve, reject });
        input.write(`${JSON.stringify({ id: lastId, method, params, sessionId })}\0`);
      }),
    openWindow() {
      // A second launch hands its window to the running browser and ends, leaving 4 MB of statistics.
      const statistics = join(profile, 'DeferredBrowserMetrics');
      launch(`w${++windows}`)
        .on('error', () => {})
        .on('exit', () => rm(statistics, { recursive: true, force: true }, () => {}));
    },
    async close() {
      if (!ended) input.write(`${JSON.stringify({ id: ++lastId, method: 'Browser.close' })}\0`);
      const impatience = setTimeout(() => killChild(child), 3000);
      await exited;
      clearTimeout(impatience);
    },
  };
}

/** Prepares a profile of its own, and answers with the switches that start a quiet browser on it. */
export function openProfile(profile: string): string[] {
  prepareProfile(profile);
  // Chromium refuses to start as root with its sandbox on, and warns in every window without it.
  const asRoot = process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : [];
  return [`--user-data-dir=${profile}`, ...asRoot, ...quiet];
}

/** Of several lists of features to leave out, Chromium would heed the last. */
function joinFeatures(switches: string[]): string[] {
  const start = '--disable-features=';
  const lists = switches.filter((entry) => entry.startsWith(start));
  const names = lists.map((list) => list.slice(start.length));
  return [...switches.filter((entry) => !lists.includes(entry)), start + names.join()];
}

function killChild(child: ChildProcess): void {
  child.kill('SIGKILL');
}

interface Message {
  id?: number;
  method: string;
  params: never;
  sessionId?: string;
  result?: unknown;
  error?: { message: string };
}

function readMessages(stream: NodeJS.ReadableStream, onMessage: (message: Message) => void): void {
  let parts: Buffer[] = [];
  stream.on('data', (chunk: Buffer) => {
    let from = 0;
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, from)) {
      const text = Buffer.concat([...parts, chunk.subarray(from, end)]).toString();
      parts = [];
      from = end + 1;
      onMessage(JSON.parse(text));
    }
    if (from < chunk.length) parts.push(chunk.subarray(from));
  });
}

export function findChromium(): string {
  const { TINDRAL_CHROMIUM: chosen, PATH = '' } = process.env;
  if (chosen) return chosen;
  const names = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'];
  for (const name of names)
    for (const folder of PATH.split(delimiter).filter(Boolean)) {
      const path = join(folder, name);
      if (isExecutable(path)) return path;
    }
  throw new Error('No Chromium on the PATH. Install it, or name it in TINDRAL_CHROMIUM.');
}

function isExecutable(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

function prepareProfile(profile: string): void {
  const preferences = join(profile, 'Default', 'Preferences');
  mkdirSync(join(profile, 'Default'), { recursive: true, mode: 0o700 });
  try {
    // The system's own window frame, as every other application has.
    const first = { browser: { custom_chrome_frame: false } };
    writeFileSync(preferences, JSON.stringify(first), { flag: 'wx' });
  } catch {
    // Not the first start.
  }
  forgetOtherMachine(join(profile, 'SingletonLock'));
}

/** A profile that was last open on another machine (a container's new name) would refuse to open. */
function forgetOtherMachine(lock: string): void {
  try {
    if (!lstatSync(lock).isSymbolicLink()) return;
    const owner = readlinkSync(lock);
    if (owner.slice(0, owner.lastIndexOf('-')) !== hostname()) rmSync(lock, { force: true });
  } catch {
    // No lock.
  }
}
