import { join } from 'node:path';
import { app } from 'electron';
import type { AnalyticsAction, AppInfo } from '../../bridge/analytics';
import { getApiClient } from '../backend/api-client';
import { getAuthService } from '../sign-in/auth-service';
import { MainProcessAnalyticsLogger } from './analytics-logger';
import { reportErrorsTo, runUnheard } from './error-hooks';
import { OfflineQueue, type Report } from './offline-queue';

/** No report may hold up those behind it. */
const SEND_LIMIT_MS = 15_000;

export const offlineQueue = new OfflineQueue(() =>
  join(app.getPath('userData'), 'analytics-queue.json'),
);

export function getAppInfo(): AppInfo {
  return {
    app_version: app.getVersion(),
    electron_version: process.versions.electron ?? '',
    os_platform: process.platform,
  };
}

let lastUserId: string | null = null;

/** Who uses the application, or did last: what comes in right after a sign-out is about them still. */
function currentUserId(): string | null {
  lastUserId = getAuthService()?.getUserId() ?? lastUserId;
  return lastUserId;
}

export const reportOf = (action: AnalyticsAction): Report => ({ action, userId: currentUserId() });

/** Posts one action in the name of its user. */
export async function sendReport({ action, userId }: Report): Promise<boolean> {
  const client = getApiClient();
  if (!client) return false;
  if (userId && userId !== getAuthService()?.getUserId()) return false;
  try {
    await runUnheard(() => client.request('POST', '/analytics/log-action', action, SEND_LIMIT_MS));
    return true;
  } catch {
    return false;
  }
}

let logger: MainProcessAnalyticsLogger | null = null;

/** Nothing before the start-up has made it. */
export function getAnalyticsLogger(): MainProcessAnalyticsLogger | null {
  return logger;
}

export function initAnalyticsLogger(): MainProcessAnalyticsLogger {
  logger ??= new MainProcessAnalyticsLogger(getAppInfo(), sendReport, offlineQueue, currentUserId);
  return logger;
}

/** The start-up's step: from here on errors and the application's own life are reported. */
export function startAnalytics(): void {
  const analytics = initAnalyticsLogger();
  reportErrorsTo((...entry) => analytics.error(...entry));
  void analytics.drainOfflineQueue();
  analytics.lifecycle('app_ready');
}

export function endAnalytics(): void {
  logger?.lifecycle('app_quit');
  logger?.destroy();
}
