import type { JobEnd } from '../../../bridge/agent';

/** Whether a job with this status has ended, and how. */
export function endOf(status: string): JobEnd | undefined {
  if (status.startsWith('completed')) return 'finished';
  if (status.startsWith('error')) return 'failed';
  return status === 'stalled' ? 'stalled' : undefined;
}
