import { request, sig } from './define';

export const analytics = {
  logAction: request('analytics:log-action', sig<(action: unknown) => unknown>()),
  queueAction: request('analytics:queue-action', sig<(action: unknown) => void>()),
  getAppInfo: request('analytics:get-app-info', sig<() => unknown>()),
};
