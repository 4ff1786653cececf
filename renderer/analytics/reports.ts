import type { AnalyticsAction, AppInfo } from '../../bridge/analytics';

const BATCH_SIZE = 10;
const sessionId = `desktop_session_${Date.now()}_${Math.random().toString(36).slice(2, 11)}`;

let platform: Partial<AppInfo> = {};
let queue: AnalyticsAction[] = [];

export function loadPlatformInfo(): void {
  window.api.analytics.getAppInfo().then(
    (info) => {
      platform = info;
    },
    () => {},
  );
}

/** Reports something in the background, with others. */
export function logAction(action: Partial<AnalyticsAction>): void {
  queue.push(buildAction(action));
  if (queue.length >= BATCH_SIZE) void flush();
}

export async function flush(): Promise<void> {
  for (const action of takeAll()) {
    const { analytics } = window.api;
    // Unsent ones are kept by the main process, so that only a request that broke is repeated.
    await analytics
      .logAction(action)
      .catch(() => analytics.queueAction(action))
      .catch(() => {});
  }
}

/** For a page that is about to end, which has no time to wait for answers. */
export function keepForLater(): void {
  for (const action of takeAll()) window.api.analytics.queueAction(action).catch(() => {});
}

function takeAll(): AnalyticsAction[] {
  const taken = queue;
  queue = [];
  return taken;
}

function buildAction(action: Partial<AnalyticsAction>): AnalyticsAction {
  const { action_type, item_type, item_id, error_message, metadata, success = true } = action;
  return {
    action_type: action_type || 'unknown',
    item_type,
    item_id,
    session_id: sessionId,
    metadata: { platform: 'desktop', ...platform, ...metadata },
    success,
    error_message,
  };
}
