import { briefText } from '../brief-json';
import type { GatewayEmitter } from '../gateway/gateway-events';

const AUTH_REFRESH_COOLDOWN_MS = 10_000;
/** A refusal is short: longer texts are pages and rows, which may speak of anything. */
const MAX_TEXT = 10_000;

const AUTH_FAILURE_RE =
  /\b40[13]\b.*(?:unauthorized|forbidden|expired|invalid)|(?:invalid|expired)\s+(?:token|credential|auth)|HTTP\/?\d?\.?\d?\s+40[13]/i;

/** Renews the sign-in, at most every ten seconds, when the agent meets a refusal that speaks of it. */
export class SignInFailsafe {
  private lastRefresh = Number.NEGATIVE_INFINITY;

  constructor(private readonly refresh: () => Promise<unknown>) {}

  listenTo(client: GatewayEmitter): void {
    client.on('tool-call', ({ output }) => this.handlePossibleAuthFailure(output));
    client.on('message', ({ type, content }) => {
      if (type === 'error') void this.handlePossibleAuthFailure(content);
    });
  }

  async handlePossibleAuthFailure(value: unknown): Promise<void> {
    if (!AUTH_FAILURE_RE.test(briefText(value, MAX_TEXT))) return;
    if (Date.now() - this.lastRefresh < AUTH_REFRESH_COOLDOWN_MS) return;
    this.lastRefresh = Date.now();
    console.log('[AuthFailsafe] Detected 401/403 in tool output — refreshing token proactively');
    // If this fails, the next call to the backend tells.
    await this.refresh().catch(() => {});
  }
}
