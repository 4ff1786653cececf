/*
 * Takes actions from the page, drops those that fail the check, and ties the rest to a user as
 * reports. One channel posts at once and falls back to the queue on disk, another only queues, and
 * a third answers with the application's details.
 */
import { ALLOWED_ACTION_TYPES, type AnalyticsAction } from '../../bridge/analytics';
import { handle } from '../shell/channels';
import { getAppInfo, offlineQueue, reportOf, sendReport } from './reporting';

const MAX_RECORD_LENGTH = 10_000;

export function registerAnalyticsChannels(): void {
  handle('analytics:log-action', async (action) => {
    if (!validateAnalyticsAction(action)) return { success: false };
    // Made before the wait, so that a sign-out meanwhile cannot change whose it is.
    const report = reportOf(action);
    const success = await sendReport(report);
    if (!success) offlineQueue.enqueue([report]);
    return { success };
  });
  handle('analytics:queue-action', (action) => {
    if (validateAnalyticsAction(action)) offlineQueue.enqueue([reportOf(action)]);
  });
  handle('analytics:get-app-info', getAppInfo);
}

/** Whether what the page sent may go to the backend. */
export function validateAnalyticsAction(action: unknown): action is AnalyticsAction {
  if (typeof action !== 'object' || action === null) return false;
  const { action_type: type } = action as Partial<AnalyticsAction>;
  if (!type || !ALLOWED_ACTION_TYPES.includes(type)) return false;
  try {
    return JSON.stringify(action).length <= MAX_RECORD_LENGTH;
  } catch {
    // Cycles and bigints make JSON.stringify throw.
    return false;
  }
}
