/*
 * Connects the updater with the application: startUpdates creates it if there is a feed,
 * registerUpdateChannels answers the page's requests, and cancelPendingUpdate stops its waiting
 * timers. All three share one updater, which stays undefined without a feed and until the releases
 * are opened.
 */
import { app } from 'electron';
import { handle, safeSend } from '../shell/channels';
import { AutoUpdater } from './auto-updater';
import { cleanupPartialDownloads } from './partial-downloads';
import { feedFile, openReleases } from './releases';

let updater: AutoUpdater | undefined;

/** Without a release feed nothing is asked, and nothing is said. */
export async function startUpdates(): Promise<void> {
  const feed = feedFile();
  if (!feed) {
    if (!app.isPackaged) {
      console.log('[AutoUpdater] Skipping update checks in development mode');
    }
    return;
  }
  // Has to run before this run's own download can begin, whose partial file might match as well.
  if (process.platform === 'darwin') cleanupPartialDownloads();
  updater = new AutoUpdater(await openReleases(feed), app.getVersion(), safeSend);
  // The next step doesn't wait for the feed.
  void updater.initAutoUpdater();
  console.log(`[Main] Auto-updater initialized: v${app.getVersion()}, feed ${feed}`);
}

export function cancelPendingUpdate(): void {
  updater?.cancelPendingRestart();
  updater?.cancelPendingRetry();
}

export function registerUpdateChannels(): void {
  handle('updater:check', async () => {
    if (updater) return updater.checkForUpdatesManual();
    // There is a feed but no updater yet, so this is told as an error rather than as updates being
    // off.
    if (feedFile()) return { status: 'error', answered: true };
    return { status: app.isPackaged ? 'off' : 'dev-mode' };
  });
  handle('updater:get-startup-status', () => updater?.getLastStartupStatus() ?? null);
  handle('updater:quit-and-install', async () => {
    try {
      await updater?.quitAndInstall();
    } catch (error) {
      console.error('[IPC] updater:quit-and-install failed:', error);
      throw error;
    }
  });
}
