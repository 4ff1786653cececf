import { request, sig } from './define';

export const ALLOWED_ACTION_TYPES = [
  'click',
  'view',
  'page_view',
  'navigate',
  'submit',
  'search',
  'download',
  'scroll',
  'error',
  'performance',
  'lifecycle',
  'unknown',
] as const;

/** One thing that happened, as the backend takes it. */
export interface AnalyticsAction {
  action_type: (typeof ALLOWED_ACTION_TYPES)[number];
  /** What it concerns: the tag of what was clicked, "system" for errors, "app" for its own life. */
  item_type?: string | null;
  item_id?: string | null;
  session_id: string;
  request_data?: null;
  metadata: Record<string, unknown>;
  success: boolean;
  error_message?: string | null;
}

export interface AppInfo {
  app_version: string;
  electron_version: string;
  os_platform: string;
}

export const analytics = {
  /** Sends the action, or keeps it for later; `success` tells whether it was sent. */
  logAction: request(
    'analytics:log-action',
    sig<(action: AnalyticsAction) => { success: boolean }>(),
  ),
  /** Keeps the action for the next start. */
  queueAction: request('analytics:queue-action', sig<(action: AnalyticsAction) => void>()),
  getAppInfo: request('analytics:get-app-info', sig<() => AppInfo>()),
};
