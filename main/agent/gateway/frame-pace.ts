import type { GatewayFrame } from './gateway-frames';

/** Some thirty times a second: more often nobody sees a text grow. */
const PACE_MS = 30;

/**
 * Hands frames on in their order, but of a reply that grows faster than anybody could see only the
 * newest step of each moment.
 */
export class FramePace {
  private held: GatewayFrame | undefined;
  private timer: NodeJS.Timeout | undefined;

  constructor(private readonly deliver: (frame: GatewayFrame) => void) {}

  /** `goesOn`: the frame holds all that the one before it did. */
  take(frame: GatewayFrame, goesOn: boolean): void {
    if (goesOn && this.timer) {
      this.held = frame;
      return;
    }
    this.flush();
    this.deliver(frame);
    this.timer = setTimeout(() => this.flush(), PACE_MS);
  }

  /** Hands on what is still held. */
  flush(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    const { held } = this;
    this.held = undefined;
    if (held) this.take(held, false);
  }
}
