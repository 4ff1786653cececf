import { useSyncExternalStore } from 'react';

/** Where the download of an update stands. At most one of its states holds. */
export interface UpdateStatus {
  downloading: boolean;
  percent: number;
  bytesPerSecond: number;
  downloaded: boolean;
  error: string | null;
}

const NONE: UpdateStatus = {
  downloading: false,
  percent: 0,
  bytesPerSecond: 0,
  downloaded: false,
  error: null,
};

let status = NONE;
const listeners = new Set<() => void>();
let isFollowing = false;

/** One status for the whole page: settings opened because an update failed say why it did. */
export function useUpdateStatus(): UpdateStatus {
  return useSyncExternalStore(subscribe, () => status);
}

function subscribe(listener: () => void): () => void {
  if (!isFollowing) follow();
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}

function follow(): void {
  isFollowing = true;
  const change = (changes: Partial<UpdateStatus>) => {
    status = { ...NONE, ...changes };
    for (const listener of listeners) listener();
  };
  const { updater } = window.api;
  updater.onDownloadProgress(({ percent, bytesPerSecond }) =>
    change({ downloading: true, percent, bytesPerSecond }),
  );
  updater.onDownloaded(() => change({ percent: 100, downloaded: true }));
  updater.onError(({ message }) => change({ error: message }));
}
