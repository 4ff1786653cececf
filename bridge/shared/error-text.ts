/**
 * What both processes do with the text of an error before it leaves the machine: no folders, tokens,
 * keys or queries in it, and the same one only once in a while.
 */

export const MAX_MESSAGE_LENGTH = 5000;
export const DEDUP_WINDOW_MS = 5000;
const DEDUP_KEY_LENGTH = 200;

const SCRUBBING: [RegExp, string][] = [
  [/(?:\/[\w.-]+){2,}\/([\w.-]+)/g, '<path>/$1'],
  [/[a-z]:\\(?:[\w.-]+\\){2,}([\w.-]+)/gi, '<path>\\$1'],
  [/\bBearer\s+\S+/gi, 'Bearer <redacted>'],
  // The user's own two secrets have marks inside, so that the rule for key-like words misses them.
  [/\bsk-ant-[\w-]+/g, '<redacted>'],
  [/\beyJ[\w-]+\.[\w.-]+/g, '<redacted>'],
  [/\b(?:sk|pk|key|token|secret|password)[_-]?\w{8,}\b/gi, '<redacted>'],
  [/\?[^\s"')]+/g, '?<redacted>'],
];

export function sanitizeErrorMessage(text: string): string {
  return SCRUBBING.reduce((scrubbed, [found, instead]) => scrubbed.replace(found, instead), text);
}

/** A line of the console as one text. */
export function consoleText(args: unknown[]): string {
  return args.map(textOf).join(' ').slice(0, MAX_MESSAGE_LENGTH);
}

function textOf(value: unknown): string {
  if (typeof value === 'string') return value;
  try {
    return JSON.stringify(value) ?? String(value);
  } catch {
    return String(value);
  }
}

/** Remembers which errors were reported just now. */
export class RecentErrors {
  private readonly reportedAt = new Map<string, number>();

  /** Whether the text is to be reported; it then counts as reported. */
  admit(text: string): boolean {
    const now = Date.now();
    const key = text.slice(0, DEDUP_KEY_LENGTH);
    if (now - (this.reportedAt.get(key) ?? Number.NEGATIVE_INFINITY) < DEDUP_WINDOW_MS)
      return false;
    this.reportedAt.set(key, now);
    if (this.reportedAt.size > 100) this.prune(now);
    return true;
  }

  private prune(now: number): void {
    for (const [key, time] of this.reportedAt) {
      if (now - time > DEDUP_WINDOW_MS) this.reportedAt.delete(key);
    }
    if (this.reportedAt.size <= 200) return;
    for (const key of [...this.reportedAt.keys()].slice(0, -100)) this.reportedAt.delete(key);
  }
}
