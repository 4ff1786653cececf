import { useEffect } from 'react';
import { Observable } from './observable';
import { useValue } from './use-value';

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

const status = new Observable(NONE);
let isFollowing = false;

/** One status for the whole page: settings opened because an update failed say why it did. */
export function useUpdateStatus(): UpdateStatus {
  useEffect(follow, []);
  return useValue(status);
}

function follow(): void {
  if (isFollowing) return;
  isFollowing = true;
  const change = (changes: Partial<UpdateStatus>) => status.set({ ...NONE, ...changes });
  const { updater } = window.api;
  updater.onDownloadProgress(({ percent, bytesPerSecond }) =>
    change({ downloading: true, percent, bytesPerSecond }),
  );
  updater.onDownloaded(() => change({ percent: 100, downloaded: true }));
  updater.onError(({ message }) => change({ error: message }));
}
