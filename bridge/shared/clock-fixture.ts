import type { Clock } from './clock';

/** A clock that stands still until a test moves it on. */
export class FakeClock implements Clock {
  private time = Date.parse('2030-01-01T12:00:00Z');
  private readonly timers = new Set<{ at: number; action: () => void }>();

  now(): number {
    return this.time;
  }

  after(ms: number, action: () => void): () => void {
    const timer = { at: this.time + ms, action };
    this.timers.add(timer);
    return () => this.timers.delete(timer);
  }

  async advance(ms: number): Promise<void> {
    const end = this.time + ms;
    for (;;) {
      await settled();
      const next = [...this.timers].sort((a, b) => a.at - b.at)[0];
      if (!next || next.at > end) break;
      this.timers.delete(next);
      this.time = next.at;
      next.action();
    }
    this.time = end;
  }

  /** The machine sleeps: time passes, and nothing runs. */
  sleep(ms: number): void {
    this.time += ms;
  }
}

/** Resolves when every promise that could go on has done so. */
export const settled = () => new Promise<void>((resolve) => setImmediate(resolve));
