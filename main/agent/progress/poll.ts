import { BackendRefusal } from '../../../bridge/shared/backend-refusal';

interface PollPlan {
  everyMs: number;
  maxLooks: number;
  /** A look that fails is only logged; the next one follows, unless there is nothing to look at. */
  look(): Promise<void>;
  /** The looks are used up, and nothing has stopped the poll. */
  onLimit(): void;
  onGone(): void;
}

/** Looks at something again and again, one look at a time, until it is stopped. */
export class Poll {
  isStopped = false;
  private looks = 0;
  private isLooking = false;
  private readonly timers: NodeJS.Timeout[];

  /** `extraAfterMs` moves one look forward, or adds one. */
  constructor(
    private readonly plan: PollPlan,
    extraAfterMs: number,
  ) {
    const look = () => void this.look();
    this.timers = [setInterval(look, plan.everyMs), setTimeout(look, extraAfterMs)];
  }

  stop(): void {
    this.isStopped = true;
    for (const timer of this.timers) clearInterval(timer);
  }

  private async look(): Promise<void> {
    if (this.isLooking || this.isStopped) return;
    this.looks += 1;
    if (this.looks > this.plan.maxLooks) {
      this.stop();
      return this.plan.onLimit();
    }
    this.isLooking = true;
    try {
      await this.plan.look();
    } catch (error) {
      console.warn('[Progress] Poll failed:', error);
      if (error instanceof BackendRefusal && error.status === 404 && !this.isStopped)
        this.plan.onGone();
    }
    this.isLooking = false;
  }
}
