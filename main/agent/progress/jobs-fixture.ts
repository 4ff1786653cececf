/*
 * Builds a LongJobs whose reads stay pending, so a job gets no answer about its progress, while
 * telling the agent succeeds at once.
 */
import type { SafeSend } from '../../shell/channels';
import { LongJobs } from './long-jobs';

/** For tests: jobs whose backend never answers. */
export function jobsWithoutBackend(send: SafeSend): LongJobs {
  return new LongJobs({
    send,
    read: () => new Promise(() => {}),
    tell: async () => ({ success: true }),
    generateRunId: () => 'run',
    datasetLink: (tableId) => `https://example.com/datasets/${tableId}`,
  });
}
