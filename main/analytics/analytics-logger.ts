import { release } from 'node:os';
import type { AnalyticsAction, AppInfo } from '../../bridge/analytics';
import { MAX_MESSAGE_LENGTH, sanitizeErrorMessage } from '../../bridge/shared/error-text';
import type { OfflineQueue, Report } from './offline-queue';

const BATCH_SIZE = 10;
const FLUSH_INTERVAL_MS = 5000;

/** Posts one report; false when that failed. */
type SendReport = (report: Report) => Promise<boolean>;

/**
 * Reports to the backend what the application lives through, in the background. What can't be sent
 * waits on disk for the next start.
 */
export class MainProcessAnalyticsLogger {
  private queue: Report[] = [];
  /** Batches on their way; a report leaves its batch once it has arrived. */
  private readonly inFlight = new Set<Report[]>();
  private isFlushing = false;
  private isDestroyed = false;
  private readonly timer = setInterval(() => void this.flush(), FLUSH_INTERVAL_MS);
  private readonly sessionId: string;
  private readonly baseMetadata: Record<string, unknown>;

  constructor(
    info: AppInfo,
    private readonly send: SendReport,
    private readonly offline: OfflineQueue,
    private readonly userId: () => string | null,
  ) {
    const random = Math.random().toString(36).slice(2, 11);
    this.sessionId = `desktop_main_session_${Date.now()}_${random}`;
    this.baseMetadata = { platform: 'desktop_main', ...info, os_version: release() };
  }

  log(action: Partial<AnalyticsAction>): void {
    if (this.isDestroyed) return;
    this.queue.push({
      userId: this.userId(),
      action: {
        action_type: action.action_type || 'unknown',
        item_type: action.item_type ?? null,
        item_id: action.item_id ?? null,
        session_id: this.sessionId,
        request_data: null,
        metadata: { ...this.baseMetadata, ...scrubbed(action.metadata) },
        success: action.success ?? true,
        error_message: action.error_message ?? null,
      },
    });
    if (this.queue.length >= BATCH_SIZE) void this.flush();
  }

  error(type: string, message: string, context: Record<string, unknown> = {}): void {
    this.log({
      action_type: 'error',
      item_type: 'system',
      item_id: type,
      success: false,
      error_message: sanitizeErrorMessage(message).slice(0, MAX_MESSAGE_LENGTH),
      metadata: { error_type: type, ...context },
    });
  }

  lifecycle(event: string, metadata?: Record<string, unknown>): void {
    this.log({ action_type: 'lifecycle', item_type: 'app', item_id: event, metadata });
  }

  async flush(): Promise<void> {
    if (this.isFlushing || this.queue.length === 0) return;
    this.isFlushing = true;
    const batch = this.queue;
    this.queue = [];
    await this.sendAll(batch);
    this.isFlushing = false;
  }

  /** Sends what earlier runs of the same user could not. */
  async drainOfflineQueue(): Promise<void> {
    const userId = this.userId();
    if (userId) await this.sendAll(this.offline.drainFor(userId));
  }

  /** For the end of the application: whatever has not arrived is kept, before this returns. */
  destroy(): void {
    this.isDestroyed = true;
    clearInterval(this.timer);
    for (const batch of this.inFlight) this.offline.enqueue(batch.splice(0));
    this.offline.enqueue(this.queue.splice(0));
  }

  /** One after the other; the first that fails keeps the rest for later. */
  private async sendAll(batch: Report[]): Promise<void> {
    this.inFlight.add(batch);
    for (let next = batch[0]; next; next = batch[0]) {
      if (!(await this.send(next))) {
        this.offline.enqueue(batch.splice(0));
      } else if (batch[0] === next) {
        batch.shift();
      }
    }
    this.inFlight.delete(batch);
  }
}

/** Paths, stacks and reasons tell of the user, whoever hands them in. */
function scrubbed(metadata: AnalyticsAction['metadata'] = {}): AnalyticsAction['metadata'] {
  const entries = Object.entries(metadata).map(([name, value]) => [
    name,
    typeof value === 'string' ? sanitizeErrorMessage(value) : value,
  ]);
  return Object.fromEntries(entries);
}
