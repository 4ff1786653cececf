import { listener, request, sig } from './define';

/** Where an update that is applied at start has got to. */
export interface UpdateStartupStatus {
  phase: 'checking' | 'not-available' | 'downloading' | 'ready';
  version?: string;
  /** 0 to 100. */
  percent?: number;
  bytesPerSecond?: number;
}

export interface UpdateDownloadProgress {
  /** 0 to 100. */
  percent: number;
  bytesPerSecond: number;
  /** Bytes so far, and in all. */
  transferred: number;
  total: number;
}

export type UpdateCheckResult =
  | { status: 'available'; version: string }
  /** The running version, when the feed named one. */
  | { status: 'up-to-date'; version?: string }
  /** "dev-mode": only an installed application has updates; "off": this one has no release feed. */
  | { status: 'dev-mode' | 'off' }
  /** `answered`: the update server was reached, but what it said was of no use. */
  | { status: 'error'; answered: boolean };

export const updater = {
  check: request('updater:check', sig<() => UpdateCheckResult>()),
  getStartupStatus: request('updater:get-startup-status', sig<() => UpdateStartupStatus | null>()),
  /** Is answered only when the installation fails: else the application ends first. */
  quitAndInstall: request('updater:quit-and-install', sig<() => void>()),
  onDownloadProgress: listener(
    'updater:download-progress',
    sig<(progress: UpdateDownloadProgress) => void>(),
  ),
  onDownloaded: listener('updater:downloaded', sig<(update: { version: string }) => void>()),
  onError: listener('updater:error', sig<(error: { message: string }) => void>()),
  onStartupStatus: listener('updater:startup-status', sig<(status: UpdateStartupStatus) => void>()),
};
