import { useEffect, useState } from 'react';
import type { UpdateStartupStatus } from '../../../bridge/updates';

const KNOWN_PHASES: readonly string[] = ['checking', 'not-available', 'downloading', 'ready'];

/** Where the update that is applied at start has got to, and whether the window waits for it. */
export function useStartupUpdate() {
  const [updateState, setUpdateState] = useState<UpdateStartupStatus>();

  useEffect(() => {
    // The answer to the question below is older than any report that overtakes it.
    let superseded = false;
    const apply = (status: UpdateStartupStatus) => {
      const phase = normalizePhase(status.phase);
      // Progress reports carry no version: the last one named stays.
      setUpdateState((last) => ({ ...status, phase, version: status.version ?? last?.version }));
    };
    const unsubscribe = window.api.updater.onStartupStatus((status) => {
      superseded = true;
      apply(status);
    });
    window.api.updater.getStartupStatus().then(
      (status) => {
        if (status && !superseded) apply(status);
      },
      () => {},
    );
    return () => {
      superseded = true;
      unsubscribe();
    };
  }, []);

  const phase = updateState?.phase;
  return { updateState, isUpdateBlocking: phase === 'downloading' || phase === 'ready' };
}

export function normalizePhase(phase: string): UpdateStartupStatus['phase'] {
  if (KNOWN_PHASES.includes(phase)) return phase as UpdateStartupStatus['phase'];
  console.warn('[useStartupUpdate] Unknown phase received, defaulting to not-available:', phase);
  return 'not-available';
}
