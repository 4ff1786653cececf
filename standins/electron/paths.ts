/*
 * Works out where the application and its data live. The application folder and its manifest are
 * found on first use and then kept, while named places are computed at each call, so a later
 * `setPath` or a changed environment variable takes effect at once. A path set by the application
 * wins over the table of usual places. The data folder also heeds a command-line switch before it
 * falls back to a folder named after the manifest.
 */
import { existsSync, readFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { dirname, join, resolve } from 'node:path';

interface Manifest {
  name?: string;
  productName?: string;
  version?: string;
}

/** The application's folder: the nearest one above the started script with a package.json. */
export const appPath = once(() => {
  let folder = process.argv[1] ? dirname(resolve(process.argv[1])) : process.cwd();
  // The root is its own parent, which ends the climb: with no package.json anywhere, the root
  // itself is the answer.
  while (!existsSync(join(folder, 'package.json')) && dirname(folder) !== folder)
    folder = dirname(folder);
  return folder;
});

export const manifest = once((): Manifest => {
  const path = join(appPath(), 'package.json');
  // Without a package.json the manifest is empty and callers use their own defaults. Broken JSON
  // throws, and the next call tries again.
  return existsSync(path) ? JSON.parse(readFileSync(path, 'utf8')) : {};
});

const chosen = new Map<string, string>();

export function setPath(name: string, path: string): void {
  chosen.set(name, path);
}

/**
 * Looks in `chosen` itself, so that `logs` and `sessionData` move along after `setPath('userData',
 * …)`. With HOME=/home/a on Linux, no XDG_CONFIG_HOME and only the name `notes`, it gives
 * /home/a/.config/notes.
 */
export function userData(): string {
  return (
    chosen.get('userData') ??
    argument('user-data-dir') ??
    join(appData(), manifest().productName ?? manifest().name ?? 'Electron')
  );
}

/** What a command-line switch that Electron knows is set to. */
function argument(name: string): string | undefined {
  const start = `--${name}=`;
  const given = process.argv.find((text) => text.startsWith(start));
  // A relative folder counts from the working directory: `--user-data-dir=data` started in /srv
  // gives /srv/data.
  return given && resolve(given.slice(start.length));
}

export function getPath(name: string): string {
  const path = chosen.get(name) ?? places[name]?.();
  if (!path) throw new Error(`Failed to get '${name}' path`);
  return path;
}

const home = () => process.env.HOME || homedir();

function appData(): string {
  if (process.platform === 'darwin') return join(home(), 'Library', 'Application Support');
  if (process.platform === 'win32')
    return process.env.APPDATA ?? join(home(), 'AppData', 'Roaming');
  return process.env.XDG_CONFIG_HOME || join(home(), '.config');
}

const places: Record<string, () => string> = {
  home,
  appData,
  userData,
  sessionData: userData,
  temp: tmpdir,
  exe: () => process.execPath,
  logs: () => join(userData(), 'logs'),
  desktop: () => userFolder('DESKTOP', 'Desktop'),
  documents: () => userFolder('DOCUMENTS', 'Documents'),
  downloads: () => userFolder('DOWNLOAD', 'Downloads'),
  music: () => userFolder('MUSIC', 'Music'),
  pictures: () => userFolder('PICTURES', 'Pictures'),
  videos: () => userFolder('VIDEOS', 'Videos'),
};

/** A folder that Linux desktops let the user name. */
function userFolder(key: string, usual: string): string {
  const config = process.env.XDG_CONFIG_HOME || join(home(), '.config');
  try {
    const text = readFileSync(join(config, 'user-dirs.dirs'), 'utf8');
    // The `m` flag lets `^` match at each line's start, so commented-out lines don't count.
    // `XDG_MUSIC_DIR="$HOME/Songs"` yields `$HOME/Songs`, whose start is then replaced by the home
    // folder.
    const named = new RegExp(`^XDG_${key}_DIR="(.+)"`, 'm').exec(text)?.[1];
    if (named) return named.replace(/^\$HOME/, home());
  } catch {
    // The desktop names none.
  }
  return join(home(), usual);
}

function once<T>(compute: () => T): () => T {
  // Wrapped in an object, so that a computed `undefined` would also count as there.
  let value: { is: T } | undefined;
  return () => {
    value ??= { is: compute() };
    return value.is;
  };
}
