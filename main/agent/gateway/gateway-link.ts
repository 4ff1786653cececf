import type { GatewayClient } from './gateway-client';
import type { GatewayEmitter } from './gateway-events';

/** How long a message waits for a gateway that is on its way back. */
const RECONNECT_WAIT_MS = 8_000;

/** The page's connection to the agent. It outlives the gateway: when a new one is there, it returns. */
export class GatewayLink {
  /** Whether the page has asked for a connection and not given it up. */
  private isWanted = false;

  constructor(
    private readonly client: Pick<GatewayClient, 'connect' | 'disconnect' | 'isConnected'> &
      Pick<GatewayEmitter, 'on' | 'off'>,
    private readonly token: string,
    /** The connection did not return: from here on it is the page that tries. */
    private readonly onLost: () => void,
  ) {}

  async open(): Promise<void> {
    await this.client.connect(this.token);
    this.isWanted = true;
  }

  close(): void {
    this.isWanted = false;
    this.client.disconnect();
  }

  /** To be called when a gateway is ready. */
  async resume(): Promise<void> {
    if (!this.isWanted) return;
    try {
      await this.client.connect(this.token);
    } catch (error) {
      console.warn('[GatewayLink] The new gateway could not be reached:', error);
      if (this.isWanted) this.onLost();
    }
  }

  /** Resolves when the connection stands, when that takes too long, or when the wait is called off. */
  async untilOpen(calledOff: AbortSignal): Promise<void> {
    if (this.client.isConnected() || calledOff.aborted) return;
    await new Promise<void>((resolve) => {
      const finish = () => {
        clearTimeout(limit);
        this.client.off('connected', finish);
        calledOff.removeEventListener('abort', finish);
        resolve();
      };
      const limit = setTimeout(finish, RECONNECT_WAIT_MS);
      this.client.on('connected', finish);
      calledOff.addEventListener('abort', finish);
    });
  }
}
