import { existsSync, readFileSync } from 'node:fs';
import type { AnalyticsAction } from '../../bridge/analytics';
import { writeJsonFile } from '../shell/write-file';

const MAX_QUEUE_SIZE = 500;

/** What could not be sent, kept for the next start. It never fails its caller. */
export class OfflineQueue {
  constructor(private readonly path: () => string) {}

  /** Keeps the newest 500. */
  enqueueActions(actions: AnalyticsAction[]): void {
    if (actions.length > 0) this.write([...this.read(), ...actions].slice(-MAX_QUEUE_SIZE));
  }

  /** Everything it holds; it is empty afterwards. */
  drainQueue(): AnalyticsAction[] {
    const pending = this.read();
    if (pending.length > 0) this.write([]);
    return pending;
  }

  private read(): AnalyticsAction[] {
    try {
      if (!existsSync(this.path())) return [];
      const { pending } = JSON.parse(readFileSync(this.path(), 'utf8'));
      return Array.isArray(pending) ? pending : [];
    } catch {
      // A damaged file holds nothing worth a word; the next write replaces it.
      return [];
    }
  }

  private write(pending: AnalyticsAction[]): void {
    try {
      writeJsonFile(this.path(), { pending }, { mode: 0o600 });
    } catch {
      // A full disk has worse to tell.
    }
  }
}
