import type { JobEnd } from '../../../bridge/agent';
import type { SafeSend } from '../../shell/channels';
import type { Poll } from './poll';

export interface JobDeps {
  send: SafeSend;
  /** Reads from the backend. */
  read(path: string): Promise<unknown>;
  /** Gives the agent a job's results, for it to present them in the conversation. */
  tellAgent(job: Job, message: string): void;
  /** Where people open a dataset in the browser. */
  datasetLink(tableId: string): string;
}

/** Work that goes on in the backend after the agent has started it, and is followed from here. */
export interface Job {
  readonly conversationId: string;
  readonly tableId: string;
  readonly poll: Poll;
  /** Ends the following, not the work, and says so to the page. */
  end(how: JobEnd): void;
}

/** A dataset's rows, however the backend wraps them. */
export function extractRowList(answer: unknown): unknown[] {
  if (Array.isArray(answer)) return answer;
  const { leads, rows } = (answer ?? {}) as { leads?: unknown; rows?: unknown };
  return [leads, rows].find(Array.isArray) ?? [];
}

export const rowsPath = (tableId: string) => `/leads/tables/${tableId}`;
export const numberOr0 = (value: unknown) =>
  typeof value === 'number' && Number.isFinite(value) ? value : 0;
