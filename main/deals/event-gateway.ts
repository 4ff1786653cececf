import { setTimeout as wait } from 'node:timers/promises';
import type { GtmEvent } from '../../bridge/deals';

const MAX_QUEUE_SIZE = 1000;
const PAUSE_MS = 100;
const ATTEMPTS = 3;

/** Does its part of the work on an event. A failure is thrown. */
type Handler = (event: GtmEvent) => void | Promise<void>;

/**
 * The one entrance for events: takes them in order, one at a time, and has every handler work on
 * each. A handler that fails is asked again; those that have done their work are not.
 */
export class EventGateway {
  private readonly handlers: Handler[] = [];
  private readonly queue: GtmEvent[] = [];
  private isProcessing = false;
  private processedCount = 0;
  private errorCount = 0;

  registerGlobalHandler(handler: Handler): void {
    this.handlers.push(handler);
  }

  /** Returns as soon as the event waits its turn. */
  ingest(event: GtmEvent): void {
    if (this.queue.length >= MAX_QUEUE_SIZE) throw new Error('Too many events are waiting');
    this.queue.push(event);
    console.log(`[EventGateway] Ingested event: ${event.type} from ${event.source}`);
    if (!this.isProcessing) void this.processQueue();
  }

  /** The event in hand is still finished. */
  clearQueue(): void {
    this.queue.length = 0;
  }

  getStats() {
    const { queue, processedCount, errorCount, isProcessing } = this;
    return { queueLength: queue.length, processedCount, errorCount, isProcessing };
  }

  private async processQueue(): Promise<void> {
    this.isProcessing = true;
    for (let event = this.queue.shift(); event; event = this.queue.shift()) {
      await this.process(event);
      await wait(PAUSE_MS);
    }
    this.isProcessing = false;
  }

  private async process(event: GtmEvent): Promise<void> {
    let waiting = this.handlers;
    for (let attempt = 0; attempt < ATTEMPTS && waiting.length > 0; attempt++) {
      const failed: Handler[] = [];
      for (const handler of waiting) {
        try {
          await handler(event);
        } catch (error) {
          console.error('[EventGateway] Handler error:', error);
          failed.push(handler);
        }
      }
      waiting = failed;
    }
    if (waiting.length === 0) {
      this.processedCount++;
    } else {
      this.errorCount++;
      console.error(
        `[EventGateway] Failed to process event after ${ATTEMPTS} attempts: ${event.id}`,
      );
    }
  }
}
