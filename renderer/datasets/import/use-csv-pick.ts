import { useRef, useState } from 'react';
import type { CsvPick } from '../../../bridge/datasets';

/** Lets the user choose a CSV file, and holds what was chosen. */
export function useCsvPick() {
  const [pick, setPick] = useState<CsvPick | null>(null);
  const [error, setError] = useState<string | null>(null);

  const isChoosing = useRef(false);
  /** The pick of this moment, for an import that ends long after it was begun. */
  const latest = useRef<CsvPick | null>(null);
  const hold = (next: CsvPick | null) => {
    latest.current = next;
    setPick(next);
  };

  const choose = async () => {
    // A second click must not open a second file dialog.
    if (isChoosing.current) return;
    isChoosing.current = true;
    setError(null);
    try {
      const answer = await window.api.network.pickCsv();
      if (answer.success) hold(answer.data);
      else if (!answer.cancelled) setError(answer.error || 'Could not read CSV file');
    } catch (failure) {
      setError((failure as Error).message || 'Failed to open file picker');
    } finally {
      isChoosing.current = false;
    }
  };
  return {
    pick,
    error,
    choose,
    drop: () => hold(null),
    /** Whether the user has gone on to import another file. */
    hasMovedOnFrom: (done: CsvPick) => latest.current !== null && latest.current !== done,
  };
}
