import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Store } from '../store';

/** One request to the backend, as a handler gets it. The caller's token has been checked. */
export interface BackendCall {
  /** The named parts of the pattern (`/campaigns/:id` gives `id`), decoded. */
  params: Record<string, string>;
  query: URLSearchParams;
  /** The parsed JSON body; undefined when there was none or it was of another type. */
  body: unknown;
  /** The body as it came. */
  bytes: Buffer;
  /** The signed-in user's id; "" on a public route. */
  userId: string;
  store: Store;
  log: (line: string) => void;
  trace: (line: string) => void;
  /** How long a new lead table or column takes to fill. */
  leadFillMs: number;
  /** How long a campaign waits from one message to the next. */
  mailPaceMs: number;
  request: IncomingMessage;
  /** For answers outside the envelope, streams among them: what is written here is the answer. */
  response: ServerResponse;
}

/**
 * What a handler returns is sent as `data` of the envelope {success, data}. A handler that has
 * begun `call.response` itself answers alone; end it before the handler's promise settles.
 * A thrown `Refusal` becomes {success: false, error} with its status.
 */
export interface BackendRoute {
  method: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE';
  /** Path under /api/v1: literal parts and `:name` parts. A "/" at the end is optional. */
  pattern: string;
  /** Answers without a token. */
  public?: boolean;
  handler: (call: BackendCall) => unknown;
}

export class Refusal extends Error {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message);
  }
}

/** Answers with bare JSON instead of the envelope. */
export function sendJson(response: ServerResponse, status: number, body: unknown) {
  response.writeHead(status, { 'content-type': 'application/json' });
  response.end(JSON.stringify(body));
}
