import { listener, request, sig, signal } from './define';
import type { Done } from './results';

export const gmail = {
  connect: request('gmail:connect', sig<() => Done>()),
  onOAuthSuccess: signal('gmail:oauth-success'),
  onOAuthError: listener('gmail:oauth-error', sig<(error: string) => void>()),
  onOAuthCancelled: signal('gmail:oauth-cancelled'),
};

export const calendar = {
  connect: request('calendar:connect', sig<(options?: unknown) => Done>()),
  onOAuthSuccess: listener('calendar:oauth-success', sig<(account: { email: string }) => void>()),
  onOAuthError: listener('calendar:oauth-error', sig<(error: string) => void>()),
  onOAuthCancelled: signal('calendar:oauth-cancelled'),
};

export const whatsapp = {
  getStatus: request('whatsapp:status', sig<() => unknown>()),
  loginStart: request('whatsapp:login-start', sig<() => unknown>()),
  loginWait: request('whatsapp:login-wait', sig<() => unknown>()),
  disconnect: request('whatsapp:disconnect', sig<() => Done>()),
  onStatusChanged: listener('whatsapp:status-changed', sig<(status: unknown) => void>()),
};
