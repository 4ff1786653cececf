import type { Routine } from '../../bridge/routines';
import { wasStopped } from '../../bridge/shared/was-stopped';
import type { GatewayEmitter } from '../agent/gateway/gateway-events';
import { traceLog } from '../shell/debug-log';
import { findByTag } from './prompt';
import type { Output } from './routine-output';
import type { RoutineRuns } from './routine-runs';
import type { RoutineStore } from './routine-store';

interface Listener {
  store: RoutineStore;
  runs: RoutineRuns;
  deliver(output: Output): void;
}

/**
 * Hears from the gateway how the routines' runs go. It tells a run's beginning, then its words as of
 * any run, and once more what nobody was there to read; any of these may be missing.
 */
export function followRuns(client: GatewayEmitter, { store, runs, deliver }: Listener): void {
  client.on('cron-fired', (event) => {
    const { jobId, jobName, runId, text = '' } = event;
    traceLog(`[IPC] Cron fired: jobId=${jobId} jobName=${jobName} runId=${runId}`);
    const routine = findRoutine(store.list(), event, text);
    if (routine) runs.start(routine, runId);
  });

  client.on('run-begun', (runId) => runs.hear(runId));

  client.on('message', (event) => {
    const { type, runId = '', content } = event;
    if (type !== 'progress') runs.end(runId, content, type === 'error' || wasStopped(event));
  });

  client.on('heartbeat-skipped', (event) => {
    const { preview, reason, jobId, jobName, ts = Date.now() } = event;
    traceLog(
      `[IPC] Heartbeat skipped: reason=${reason} jobId=${jobId} jobName=${jobName} preview=${preview.slice(0, 80)}`,
    );
    const routine = findRoutine(store.list(), event, preview);
    if (routine) {
      const runId = runs.runOf(routine, event.runId);
      runs.start(routine, runId);
      runs.end(runId, preview);
    } else {
      deliver({ routine, jobName, text: preview, runId: `heartbeat-${ts}` });
    }
  });
}

/** The routine that a report is about: by its job, by the tag in a text, else by its name. */
function findRoutine(
  routines: Routine[],
  { jobId, jobName = '' }: { jobId?: string; jobName?: string },
  text: string,
): Routine | undefined {
  const name = jobName.replace(/^Tindral Routine:\s*/, '');
  return (
    routines.find(({ gatewayJobId }) => jobId && gatewayJobId === jobId) ??
    findByTag(text, routines) ??
    routines.find((routine) => routine.name === name)
  );
}
