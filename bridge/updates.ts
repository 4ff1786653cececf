import { listener, request, sig } from './define';

/** Where an update that is applied at start has got to. */
export interface UpdateStartupStatus {
  phase: 'checking' | 'not-available' | 'downloading' | 'ready';
  version?: string;
  /** 0 to 100. */
  percent?: number;
}

export interface UpdateCheckResult {
  /** "dev-mode": only an installed application has updates. */
  status: 'dev-mode' | 'available' | 'up-to-date' | 'error';
  version?: string;
}

export const updater = {
  check: request('updater:check', sig<() => UpdateCheckResult>()),
  getStartupStatus: request('updater:get-startup-status', sig<() => UpdateStartupStatus>()),
  quitAndInstall: request('updater:quit-and-install', sig<() => void>()),
  onDownloadProgress: listener('updater:download-progress', sig<(progress: unknown) => void>()),
  onDownloaded: listener('updater:downloaded', sig<(update: { version: string }) => void>()),
  onError: listener('updater:error', sig<(error: { message: string }) => void>()),
  onStartupStatus: listener('updater:startup-status', sig<(status: UpdateStartupStatus) => void>()),
};
