/**
 * Hands over the pieces of one stream in their order. One that could not be taken is kept, and goes
 * ahead of the next.
 */
export class PieceSender {
  private readonly waiting: Blob[] = [];
  private sending = Promise.resolve();
  hasFailed = false;

  /** `take` says whether a piece has arrived. */
  constructor(private readonly take: (bytes: Uint8Array) => Promise<boolean>) {}

  /** Resolves when it has arrived with all before it, or when that has failed. */
  send(piece: Blob): Promise<void> {
    this.waiting.push(piece);
    return this.flush();
  }

  flush(): Promise<void> {
    this.sending = this.sending.then(() => this.sendWaiting());
    return this.sending;
  }

  private async sendWaiting(): Promise<void> {
    for (let piece = this.waiting[0]; piece; piece = this.waiting[0]) {
      const bytes = new Uint8Array(await piece.arrayBuffer());
      this.hasFailed = !(await this.take(bytes).catch(() => false));
      if (this.hasFailed) return;
      this.waiting.shift();
    }
  }
}
