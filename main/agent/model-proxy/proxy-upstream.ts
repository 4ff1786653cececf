import http, { type IncomingMessage, type ServerResponse } from 'node:http';
import https from 'node:https';

/** A silence of the backend, not a limit on a whole answer. */
const UPSTREAM_SOCKET_TIMEOUT_MS = 300_000;

/** They belong to one connection, and go no further in either direction. */
export const HOP_BY_HOP_HEADERS = new Set([
  'connection',
  'keep-alive',
  'te',
  'trailer',
  'transfer-encoding',
  'upgrade',
  'proxy-authorization',
  'proxy-authenticate',
]);
/** Written anew for the backend: two of them carried our secret. */
const OWN_HEADERS = new Set(['host', 'content-length', 'authorization', 'x-api-key']);

interface Send {
  url: string;
  body: Buffer;
  token: string;
}

export type Attempt =
  /** The head of the answer is here; its body follows. */
  | { kind: 'ok'; answer: IncomingMessage }
  | { kind: 'upstream_error'; message: string }
  /** The client went away. */
  | { kind: 'aborted' };

/**
 * Sends requests to the backend. A connection is kept for the next request only for a moment: taken up
 * just as the backend closes it, it would lose a request that can't safely be repeated.
 */
export function createUpstream() {
  const idle = { keepAlive: true, scheduling: 'lifo', timeout: 2_000 } as const;
  const agents = { http: new http.Agent(idle), https: new https.Agent(idle) };

  function attempt(
    client: IncomingMessage,
    response: ServerResponse,
    { url, body, token }: Send,
  ): Promise<Attempt> {
    return new Promise((resolve) => {
      if (response.destroyed) return resolve({ kind: 'aborted' });
      let target: URL;
      try {
        target = new URL(url);
      } catch (error) {
        const message = `invalid upstream URL: ${(error as Error).message}`;
        return resolve({ kind: 'upstream_error', message });
      }

      const secure = target.protocol !== 'http:';
      const request = (secure ? https : http).request(target, {
        method: client.method ?? 'GET',
        headers: buildUpstreamHeaders(client, body, token),
        agent: secure ? agents.https : agents.http,
        timeout: UPSTREAM_SOCKET_TIMEOUT_MS,
      });

      const onClientClose = () => {
        if (response.writableFinished) return;
        resolve({ kind: 'aborted' });
        request.destroy();
      };
      response.once('close', onClientClose);
      request.once('close', () => response.off('close', onClientClose));

      request.on('response', (answer) => resolve({ kind: 'ok', answer }));
      request.on('timeout', () => request.destroy(new Error('upstream socket timeout')));
      request.on('error', ({ message }) => resolve({ kind: 'upstream_error', message }));
      request.end(body);
    });
  }

  function close() {
    agents.http.destroy();
    agents.https.destroy();
  }

  return { attempt, close };
}

function buildUpstreamHeaders(client: IncomingMessage, body: Buffer, token: string) {
  const headers: Record<string, string | number> = {};
  for (const [name, value] of Object.entries(client.headers)) {
    if (value === undefined || HOP_BY_HOP_HEADERS.has(name) || OWN_HEADERS.has(name)) continue;
    headers[name] = Array.isArray(value) ? value.join(', ') : value;
  }
  headers['content-length'] = body.length;
  headers.authorization = `Bearer ${token}`;
  return headers;
}
