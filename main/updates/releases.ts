import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { app } from 'electron';
import type { UpdateDownloadProgress } from '../../bridge/updates';

/** The product's releases: what the feed offers, and how one of them comes onto this machine. */
export interface Releases {
  /** The newest release; null when this kind of installation can't be updated. */
  check(): Promise<{ version: string; isNewer: boolean } | null>;
  /** Fetches and verifies the release found last. From then on it is installed on quitting. */
  download(onProgress: (progress: UpdateDownloadProgress) => void, end: AbortSignal): Promise<void>;
  /** Installs what was downloaded and starts it. Only a failure comes back. */
  install(): Promise<never>;
}

/**
 * The file that names the release feed, which the packaging puts beside the application. A
 * development build has none unless it is given one to try updates with.
 */
export function feedFile(): string | undefined {
  const file = app.isPackaged
    ? join(process.resourcesPath, 'app-update.yml')
    : process.env.TINDRAL_UPDATE_CONFIG;
  return file && existsSync(file) ? file : undefined;
}

export async function openReleases(feed: string): Promise<Releases> {
  const { autoUpdater, CancellationToken } = await import('electron-updater');
  autoUpdater.logger = null;
  autoUpdater.autoDownload = false;
  autoUpdater.forceDevUpdateConfig = !app.isPackaged;
  autoUpdater.updateConfigPath = feed;

  return {
    check: async () => {
      const answer = await autoUpdater.checkForUpdates();
      return (
        answer && { version: answer.updateInfo.version, isNewer: answer.isUpdateAvailable === true }
      );
    },
    download: async (onProgress, end) => {
      const cancellation = new CancellationToken();
      end.addEventListener('abort', () => cancellation.cancel(), { once: true });
      autoUpdater.on('download-progress', onProgress);
      try {
        await autoUpdater.downloadUpdate(cancellation);
      } catch (error) {
        throw new Error(reasonOf(error), { cause: error });
      } finally {
        autoUpdater.off('download-progress', onProgress);
      }
    },
    install: () =>
      new Promise((_, reject) => {
        autoUpdater.once('error', reject);
        autoUpdater.quitAndInstall();
      }),
  };
}

/** Whether a check failed after the server had answered: with an error, or with nonsense. */
export function wasAnswered(error: unknown): boolean {
  const { statusCode, code } = (error ?? {}) as { statusCode?: number; code?: unknown };
  return statusCode !== undefined || String(code).startsWith('ERR_UPDATER');
}

/** Why a download failed, for the user to read. */
function reasonOf(error: unknown): string {
  const { code, message } = error as { code?: string; message: string };
  if (code === 'ERR_CHECKSUM_MISMATCH') return 'The download was damaged';
  if (/^(ECONN|ENOTFOUND|EAI_)/.test(code ?? '') || message.startsWith('net::')) {
    return 'The connection to the update server was lost';
  }
  return message;
}
