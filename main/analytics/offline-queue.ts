import { existsSync, readFileSync } from 'node:fs';
import type { AnalyticsAction } from '../../bridge/analytics';
import { writeJsonFile } from '../shell/write-file';

const MAX_QUEUE_SIZE = 500;

/** An action, and whose: it is sent in their name or not at all. */
export interface Report {
  action: AnalyticsAction;
  /** Nobody's, when nobody had signed in yet: whoever comes next may send it. */
  userId: string | null;
}

/** What could not be sent, kept for the next start. It never fails its caller. */
export class OfflineQueue {
  constructor(private readonly path: () => string) {}

  /** Keeps the newest 500. */
  enqueue(reports: Report[]): void {
    if (reports.length > 0) this.write([...this.read(), ...reports].slice(-MAX_QUEUE_SIZE));
  }

  /** Takes out all that may be sent in a user's name. That of others waits for them. */
  drainFor(user: string): Report[] {
    const pending = this.read();
    const isTheirs = ({ userId }: Report) => userId === null || userId === user;
    const taken = pending.filter(isTheirs);
    if (taken.length > 0) this.write(pending.filter((report) => !isTheirs(report)));
    return taken;
  }

  private read(): Report[] {
    try {
      if (!existsSync(this.path())) return [];
      const { pending } = JSON.parse(readFileSync(this.path(), 'utf8'));
      return Array.isArray(pending) ? pending.filter((report) => report?.action) : [];
    } catch {
      // A damaged file holds nothing worth a word; the next write replaces it.
      return [];
    }
  }

  private write(pending: Report[]): void {
    try {
      writeJsonFile(this.path(), { pending }, { mode: 0o600 });
    } catch {
      // A full disk has worse to tell.
    }
  }
}
