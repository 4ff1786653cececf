import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { app } from 'electron';

/** Where the built main process lies; the page and the preload scripts are its neighbours. */
const codeDir = dirname(fileURLToPath(import.meta.url));

export const rendererDir = join(codeDir, '..', 'renderer');
/** What joins a page to this process; `name` is that of its file in bridge/. */
export const preloadNamed = (name: string) => join(codeDir, '..', 'bridge', `${name}.cjs`);
export const preloadScript = preloadNamed('preload');

/** A file that ships with the application, or nothing when it isn't there. */
export function resourceFile(name: string): string | undefined {
  const folder = app.isPackaged ? process.resourcesPath : join(app.getAppPath(), 'resources');
  const file = join(folder, name);
  return existsSync(file) ? file : undefined;
}
