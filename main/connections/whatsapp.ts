import type { WhatsAppStatus } from '../../bridge/connections';
import type { Done, Outcome } from '../../bridge/results';
import { FAILURES } from '../../bridge/shared/failures';
import { messageOf } from '../../bridge/shared/message-of';
import { wait } from '../shell/wait';
import { parseWhatsAppStatus } from './whatsapp-status';

/** How long a code can be scanned. */
const SCAN_MS = 120_000;
/** What a request may take beyond the time that the agent itself waits. */
const MARGIN_MS = 10_000;
/** WhatsApp restarts its stream after a scan, which ends the first wait early, without a link. */
const CUT_SHORT_MS = 45_000;
const RESTART_DELAY_MS = 4_000;

const SETTLE_ATTEMPTS = 5;
const SETTLE_DELAY_MS = 3_000;

const LOGIN = { timeoutMs: SCAN_MS, verbose: false, force: true };

interface Agent {
  isConnected(): boolean;
  callGatewayMethod(method: string, params: unknown, timeoutMs?: number): Promise<unknown>;
}

/** The user's WhatsApp, linked to the agent by a code that the phone scans. Never rejects. */
export class WhatsApp {
  /** The newest login. What an older one still does must not touch its code. */
  private login = 0;

  constructor(
    private readonly agent: Agent,
    /** Hears every state that the agent has told. */
    private readonly onStatus: (status: WhatsAppStatus) => void,
  ) {}

  async status(): Promise<WhatsAppStatus> {
    if (!this.agent.isConnected()) return unknown(FAILURES.gatewayAway);
    try {
      const status = parseWhatsAppStatus(await this.agent.callGatewayMethod('channels.status', {}));
      this.onStatus(status);
      return status;
    } catch (error) {
      return unknown(reported(error));
    }
  }

  /** Asks until a linked phone is connected too, which takes it a moment after every start. */
  async settle(isWanted = () => true): Promise<void> {
    for (let attempt = 1; attempt <= SETTLE_ATTEMPTS && isWanted(); attempt++) {
      const { known, linked, connected } = await this.status();
      if (known && linked === connected) return;
      await wait(SETTLE_DELAY_MS);
    }
  }

  async startLogin(): Promise<Outcome<{ qrDataUrl: string }>> {
    if (!this.agent.isConnected()) {
      return failed('Tindral gateway is not running. Please wait for it to start.');
    }
    this.login += 1;
    try {
      const answer = await this.agent.callGatewayMethod('web.login.start', LOGIN);
      const { qrDataUrl, message } = answer as { qrDataUrl?: string; message?: string };
      if (!qrDataUrl) return failed(message || 'No QR code received from gateway');
      return { success: true, qrDataUrl };
    } catch (error) {
      return failed(reported(error));
    }
  }

  async waitForLogin(): Promise<Outcome<{ connected: boolean }>> {
    if (!this.agent.isConnected()) return failed(FAILURES.gatewayAway);
    const { login } = this;
    const begun = Date.now();
    try {
      let connected = await this.isLinkedWithin(SCAN_MS);
      const isCutShort = !connected && Date.now() - begun < CUT_SHORT_MS;
      if (isCutShort && login === this.login) connected = await this.recover(login);
      if (connected) void this.settle();
      return { success: true, connected };
    } catch (error) {
      return failed(reported(error));
    }
  }

  async disconnect(): Promise<Done> {
    if (!this.agent.isConnected()) return failed(FAILURES.gatewayAway);
    this.login += 1;
    try {
      await this.agent.callGatewayMethod('channels.logout', { channel: 'whatsapp' });
    } catch (error) {
      return failed(reported(error));
    }
    await this.status();
    return { success: true };
  }

  private async recover(login: number): Promise<boolean> {
    this.agent.callGatewayMethod('web.login.start', LOGIN, SCAN_MS + MARGIN_MS).catch(reported);
    await wait(RESTART_DELAY_MS);
    return login === this.login && this.isLinkedWithin(CUT_SHORT_MS);
  }

  private async isLinkedWithin(timeoutMs: number): Promise<boolean> {
    const limit = timeoutMs + MARGIN_MS;
    const answer = await this.agent.callGatewayMethod('web.login.wait', { timeoutMs }, limit);
    return (answer as { connected?: boolean }).connected === true;
  }
}

function unknown(lastError: string): WhatsAppStatus {
  return {
    known: false,
    linked: false,
    connected: false,
    running: false,
    phoneNumber: null,
    lastConnectedAt: null,
    lastError,
  };
}

function reported(error: unknown): string {
  console.error('[WhatsApp IPC]', error);
  return messageOf(error);
}

const failed = (error: string) => ({ success: false, error }) as const;
