/**
 * How an operation that can fail answers: what it found, or why it did not; with the status when the
 * backend has refused it.
 */
export type Outcome<Fields = unknown> =
  ({ success: true } & Fields) | { success: false; error: string; status?: number };

/** The same for callers that show whatever came with a failure. */
export type Done = Outcome<Record<never, never>>;

/** The same where the user chooses a file first, and may choose none. */
export type FileOutcome<Data> =
  | { success: true; data: Data }
  | { success: false; cancelled: true }
  | { success: false; cancelled?: false; error: string };
