import { messageOf } from '../../bridge/shared/message-of';
import type { UpdateCheckResult, UpdateStartupStatus } from '../../bridge/updates';
import type { SafeSend } from '../shell/channels';
import { setQuitting } from '../shell/quitting';
import { type Releases, wasAnswered } from './releases';

const CHECK_INTERVAL_MS = 4 * 3_600_000;
/** How long the window may be held up before it is known whether there is an update. */
const STARTUP_LIMIT_MS = 8_000;
const RESTART_DELAY_MS = 1_500;
const RETRY_DELAY_MS = 3_000;
const MAX_DOWNLOAD_RETRIES = 2;
/** The silence that a download may keep before its first word, and from then on. */
const DOWNLOAD_INITIAL_WAIT_MS = 60_000;
const DOWNLOAD_STALL_TIMEOUT_MS = 30_000;

type Timer = ReturnType<typeof setTimeout>;

/**
 * Keeps the application up to date. A release found right at start is applied before the work begins,
 * while the page shows how far it is; one found later comes in the background and is installed on
 * quitting.
 */
export class AutoUpdater {
  private isStarting = true;
  private lastStartupStatus: UpdateStartupStatus | null = null;
  private isDownloading = false;
  private isInstalling = false;
  private downloadedVersion: string | undefined;
  private restartTimer: Timer | undefined;
  private retryTimer: Timer | undefined;

  constructor(
    private readonly releases: Releases,
    private readonly runningVersion: string,
    private readonly send: SafeSend,
  ) {}

  /** The last word of the start's own check, for a page that loads anew; null before the first. */
  getLastStartupStatus(): UpdateStartupStatus | null {
    return this.lastStartupStatus;
  }

  /** Checks now, and every four hours as long as the application runs. */
  async initAutoUpdater(): Promise<void> {
    setInterval(() => {
      console.log('[AutoUpdater] Performing periodic update check...');
      this.check().catch((error) => console.error('[AutoUpdater] Periodic check failed:', error));
    }, CHECK_INTERVAL_MS);

    const limit = setTimeout(() => {
      console.log('[AutoUpdater] Startup check timed out after 8s — proceeding');
      this.endStartUp({ phase: 'not-available' });
    }, STARTUP_LIMIT_MS);
    console.log('[AutoUpdater] Performing startup update check...');
    this.report({ phase: 'checking' });
    try {
      await this.check();
    } catch (error) {
      console.error('[AutoUpdater] Startup check failed:', error);
    }
    clearTimeout(limit);
    if (!this.isDownloading) this.endStartUp({ phase: 'not-available' });
  }

  async checkForUpdatesManual(): Promise<UpdateCheckResult> {
    console.log('[AutoUpdater] Manual update check triggered');
    try {
      const release = await this.check();
      if (!release) return { status: 'up-to-date' };
      console.log(
        `[AutoUpdater] Current: ${this.runningVersion}, Remote: ${release.version || 'none'}`,
      );
      return release.isNewer
        ? { status: 'available', version: release.version }
        : { status: 'up-to-date', version: this.runningVersion };
    } catch (error) {
      console.error('[AutoUpdater] Manual check failed:', error);
      return { status: 'error', answered: wasAnswered(error) };
    }
  }

  /** Ends the application and starts the downloaded release. Settles only when that fails. */
  async quitAndInstall(): Promise<void> {
    if (this.isInstalling) return;
    this.isInstalling = true;
    // Else macOS would only hide the window.
    setQuitting();
    try {
      await this.releases.install();
    } catch (error) {
      this.isInstalling = false;
      setQuitting(false);
      throw error;
    }
  }

  cancelPendingRestart(): void {
    clearTimeout(this.restartTimer);
  }

  cancelPendingRetry(): void {
    clearTimeout(this.retryTimer);
  }

  /** Asks the feed; a newer release is downloaded from here on. */
  private async check() {
    const release = await this.releases.check();
    if (release?.isNewer) void this.fetch(release.version);
    return release;
  }

  private async fetch(version: string): Promise<void> {
    if (this.isDownloading) return;
    // Said again for whoever opened the settings since.
    if (version === this.downloadedVersion) return this.send('updater:downloaded', { version });
    console.log(`[AutoUpdater] Update available: v${version}`);
    this.isDownloading = true;
    this.downloadedVersion = undefined;
    this.report({ phase: 'downloading', percent: 0, bytesPerSecond: 0, version });
    try {
      await this.downloadWithRetries();
      this.downloadedVersion = version;
      this.finish(version);
    } catch (error) {
      console.error('[AutoUpdater] Download failed:', error);
      this.endStartUp({ phase: 'not-available' });
      this.send('updater:error', { message: messageOf(error) || 'Unknown update error' });
    } finally {
      this.isDownloading = false;
    }
  }

  /** Only a start that waits for its update tries again; later there are more checks to come. */
  private async downloadWithRetries(): Promise<void> {
    for (let retriesLeft = MAX_DOWNLOAD_RETRIES; ; retriesLeft--) {
      try {
        return await this.download();
      } catch (error) {
        if (!this.isStarting || retriesLeft === 0) throw error;
        console.warn(
          `[AutoUpdater] Retrying after error (${retriesLeft - 1} retries left):`,
          error,
        );
        this.report({ phase: 'downloading', percent: 0, bytesPerSecond: 0 });
        await new Promise((resolve) => {
          this.retryTimer = setTimeout(resolve, RETRY_DELAY_MS);
        });
      }
    }
  }

  /** One attempt. Silence ends it, and whatever its remains still report is heard by nobody. */
  private async download(): Promise<void> {
    const end = new AbortController();
    const stalled = new Promise<never>((_, reject) => {
      end.signal.addEventListener('abort', () => reject(end.signal.reason));
    });
    const limitSilence = (ms: number) =>
      setTimeout(
        () => end.abort(new Error(`Download stalled — no progress for ${ms / 1000}s`)),
        ms,
      );
    let silence = limitSilence(DOWNLOAD_INITIAL_WAIT_MS);
    const work = this.releases.download((progress) => {
      if (end.signal.aborted) return;
      clearTimeout(silence);
      silence = limitSilence(DOWNLOAD_STALL_TIMEOUT_MS);
      const { percent, bytesPerSecond } = progress;
      this.report({ phase: 'downloading', percent, bytesPerSecond });
      this.send('updater:download-progress', progress);
    }, end.signal);
    try {
      await Promise.race([work, stalled]);
    } finally {
      clearTimeout(silence);
    }
  }

  private finish(version: string): void {
    const appliesNow = this.isStarting;
    this.endStartUp({ phase: 'ready', version });
    this.send('updater:downloaded', { version });
    if (!appliesNow) {
      console.log('[AutoUpdater] Mid-session update downloaded — will install on next quit');
      return;
    }
    console.log('[AutoUpdater] Startup update downloaded — auto-restarting in 1.5s');
    this.restartTimer = setTimeout(() => {
      this.quitAndInstall().catch((error) =>
        console.error('[AutoUpdater] quitAndInstall failed, will install on next quit:', error),
      );
    }, RESTART_DELAY_MS);
  }

  /** Tells the page what holds the start up. Once that is over, later updates don't concern it. */
  private report(status: UpdateStartupStatus): void {
    if (!this.isStarting) return;
    this.lastStartupStatus = status;
    this.send('updater:startup-status', status);
  }

  private endStartUp(status: UpdateStartupStatus): void {
    this.report(status);
    this.isStarting = false;
  }
}
