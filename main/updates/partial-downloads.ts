/*
 * Deletes leftover partial files from the updater's cache folder; failures are logged, not thrown.
 */
import { existsSync, readdirSync, rmSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';

const pendingFolder = () =>
  join(homedir(), 'Library', 'Caches', 'tindral-desktop-updater', 'pending');

/** Removes what cut-off downloads of earlier runs have left behind; on macOS nothing else does. */
export function cleanupPartialDownloads(folder = pendingFolder()): void {
  if (!existsSync(folder)) return;
  let names: string[] = [];
  try {
    // Either end of the name suffices: temp-a.zip and a.zip.temp go, a.zip stays.
    names = readdirSync(folder).filter((name) => /^temp-|\.temp$/.test(name));
  } catch (error) {
    console.warn('[AutoUpdater] Partial-download cleanup skipped:', error);
  }
  for (const name of names) {
    // Caught for each file, so one that can't be deleted doesn't keep the others.
    try {
      rmSync(join(folder, name));
      console.log('[AutoUpdater] Cleaned up stale partial download:', name);
    } catch (error) {
      console.warn('[AutoUpdater] Could not delete stale partial:', name, error);
    }
  }
}
