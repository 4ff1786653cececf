import { useEffect, useState } from 'react';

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

export function useUpdateStatus(): UpdateStatus {
  const [status, setStatus] = useState(NONE);
  useEffect(() => {
    const { updater } = window.api;
    const ends = [
      updater.onDownloadProgress((progress) => {
        const { percent = 0, bytesPerSecond = 0 } = progress as Partial<UpdateStatus>;
        setStatus({ ...NONE, downloading: true, percent, bytesPerSecond });
      }),
      updater.onDownloaded(() => setStatus({ ...NONE, percent: 100, downloaded: true })),
      updater.onError(({ message }) => setStatus({ ...NONE, error: message })),
    ];
    return () => {
      for (const end of ends) end();
    };
  }, []);
  return status;
}
