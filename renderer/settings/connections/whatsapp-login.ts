import type { BridgeApi } from '../../../bridge';
import { messageOf } from '../../../bridge/shared/message-of';

export type LoginPhase =
  | { name: 'idle' }
  | { name: 'starting' }
  | { name: 'awaiting-scan'; qrDataUrl: string; expiresAt: number }
  | { name: 'qr-expired' }
  | { name: 'connected' }
  | { name: 'error'; why: string };

const SCAN_MS = 120_000;
/** Long enough to see that it worked. */
const SUCCESS_MS = 1_500;

/** Links a phone: asks for a code and waits until it was scanned. */
export class WhatsAppLogin {
  /** What an attempt hears that is no longer this one counts for nothing. */
  private attempt = 0;

  constructor(
    private readonly api: Pick<BridgeApi['whatsapp'], 'loginStart' | 'loginWait'>,
    private readonly onPhase: (phase: LoginPhase) => void,
    private readonly onLinked: () => void,
  ) {}

  async start(): Promise<void> {
    this.attempt += 1;
    const { attempt } = this;
    const enter = (phase: LoginPhase) => {
      if (attempt === this.attempt) this.onPhase(phase);
    };
    enter({ name: 'starting' });
    const code = await this.api.loginStart().catch(refused);
    if (attempt !== this.attempt) return;
    if (!code.success) return enter({ name: 'error', why: code.error });

    const { qrDataUrl } = code;
    enter({ name: 'awaiting-scan', qrDataUrl, expiresAt: Date.now() + SCAN_MS });
    const end = await this.api.loginWait().catch(refused);
    if (!end.success || !end.connected) return enter({ name: 'qr-expired' });
    // Whoever closed the window before this has a linked phone all the same.
    this.onLinked();
    enter({ name: 'connected' });
    setTimeout(() => enter({ name: 'idle' }), SUCCESS_MS);
  }

  cancel(): void {
    this.attempt += 1;
    this.onPhase({ name: 'idle' });
  }
}

const refused = (error: unknown) => ({ success: false, error: messageOf(error) }) as const;
