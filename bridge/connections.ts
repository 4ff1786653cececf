import { listener, request, sig, signal } from './define';
import type { Done, Outcome } from './results';

export const gmail = {
  connect: request('gmail:connect', sig<() => Done>()),
  onOAuthSuccess: signal('gmail:oauth-success'),
  onOAuthError: listener('gmail:oauth-error', sig<(error: string) => void>()),
  onOAuthCancelled: signal('gmail:oauth-cancelled'),
};

export const calendar = {
  connect: request(
    'calendar:connect',
    /** `upgradeScope` asks for what an account that is connected already has not allowed yet. */
    sig<(options?: { upgradeScope?: boolean }) => Done>(),
  ),
  onOAuthSuccess: listener('calendar:oauth-success', sig<(account: { email: string }) => void>()),
  onOAuthError: listener('calendar:oauth-error', sig<(error: string) => void>()),
  onOAuthCancelled: signal('calendar:oauth-cancelled'),
};

export interface WhatsAppStatus {
  /** False while the agent can't be asked: `lastError` says why, the rest says nothing. */
  known: boolean;
  /** A phone is linked to the agent. */
  linked: boolean;
  /** The connection to WhatsApp is up. */
  connected: boolean;
  /** The agent keeps trying to connect. */
  running: boolean;
  phoneNumber: string | null;
  /** As the agent gives it. */
  lastConnectedAt: unknown;
  /** The last failure, in words for the user. */
  lastError: string | null;
}

export const whatsapp = {
  getStatus: request('whatsapp:status', sig<() => WhatsAppStatus>()),
  loginStart: request('whatsapp:login-start', sig<() => Outcome<{ qrDataUrl: string }>>()),
  loginWait: request('whatsapp:login-wait', sig<() => Outcome<{ connected: boolean }>>()),
  disconnect: request('whatsapp:disconnect', sig<() => Done>()),
  onStatusChanged: listener('whatsapp:status-changed', sig<(status: WhatsAppStatus) => void>()),
};
