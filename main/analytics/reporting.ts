import { join } from 'node:path';
import { app } from 'electron';
import type { AnalyticsAction, AppInfo } from '../../bridge/analytics';
import { getApiClient } from '../backend/api-client';
import { MainProcessAnalyticsLogger } from './analytics-logger';
import { reportErrorsTo, runUnheard } from './error-hooks';
import { OfflineQueue } from './offline-queue';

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

/** Posts one action as the signed-in user. Only to an address that somebody has set. */
export async function sendAction(action: AnalyticsAction): Promise<boolean> {
  const client = getApiClient();
  if (!client || !process.env.TINDRAL_API_URL) return false;
  const limit = AbortSignal.timeout(SEND_LIMIT_MS);
  try {
    await runUnheard(() => client.request('POST', '/analytics/log-action', action, limit));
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
  logger ??= new MainProcessAnalyticsLogger(getAppInfo(), sendAction, offlineQueue);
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
