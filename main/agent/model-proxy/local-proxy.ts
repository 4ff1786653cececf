import { randomBytes, timingSafeEqual } from 'node:crypto';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { createForwarder, type ForwarderDeps, type ProxyLogger } from './proxy-forward';
import { respondJson } from './proxy-request';

const PROXY_LLM_PREFIX = '/llm';
const PROXY_BACKEND_PREFIX = '/api/v1';
const UPSTREAM_LLM_SUFFIX = '/chat/tindralbot';

const MiB = 1024 * 1024;
const MAX_BUFFERED_BODY_BYTES = MiB;
/** Ten attachments of 5 MiB in Base64, with room for the conversation around them. */
const MAX_MODEL_BODY_BYTES = 96 * MiB;

/** How a client that leaves between two requests, or in the middle of one, shows. */
const HUNG_UP = new Set<string | undefined>(['ECONNRESET', 'HPE_INVALID_EOF_STATE']);

interface AuthProxyDeps extends Omit<ForwarderDeps, 'logger'> {
  /** Base address of the backend's API. */
  upstreamBaseUrl: string;
  logger?: ProxyLogger;
}

export interface AuthProxyHandle {
  port: number;
  /** Whoever presents it speaks to the backend as the signed-in user. */
  readonly secret: string;
  /** Shuts out whoever knows the old one, also in the middle of a request. */
  renewSecret(): void;
  urls: { llm: string; backend: string };
  /** Ends every open connection too. */
  stop(): Promise<void>;
}

/**
 * A door to the backend for the agent and its skills, on this machine only. They show a secret that
 * lives no longer than this run of the application, and never see the user's token: the proxy puts it in
 * its place.
 */
export async function createAuthProxy(deps: AuthProxyDeps): Promise<AuthProxyHandle> {
  const { upstreamBaseUrl, logger = createConsoleLogger() } = deps;
  let secret = newSecret();
  const forwarder = createForwarder({ ...deps, logger });

  async function handleRequest(request: IncomingMessage, response: ServerResponse) {
    const path = request.url || '/';
    const provided = extractProvidedSecret(request);
    if (!provided) return respondJson(response, 403, { error: 'missing_authorization' });
    if (!constantTimeEqual(provided, secret)) {
      logger.warn('server.secret_mismatch', { path, method: request.method });
      return respondJson(response, 403, { error: 'invalid_proxy_secret' });
    }

    const route = findRoute(path, upstreamBaseUrl);
    if (!route) return respondJson(response, 404, { error: 'not_found' });
    await forwarder.forward(request, response, { path, ...route });
  }

  const server = createServer((request, response) => {
    handleRequest(request, response).catch((error) => {
      logger.error('server.unhandled_error', { error: String(error) });
      if (response.headersSent) response.destroy();
      else respondJson(response, 500, { error: 'proxy_internal_error' });
    });
  });
  server.on('clientError', (error: NodeJS.ErrnoException, socket) => {
    if (HUNG_UP.has(error.code)) return socket.destroy();
    logger.warn('server.client_error', { error: error.message });
    if (socket.writable) socket.end('HTTP/1.1 400 Bad Request\r\n\r\n');
    else socket.destroy();
  });

  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(0, '127.0.0.1', resolve);
  });
  const { port } = server.address() as AddressInfo;
  logger.info('server.listening', { port });

  let stopped: Promise<void> | undefined;
  async function stop() {
    logger.info('proxy.stopping', { port });
    const closed = new Promise((resolve) => server.close(resolve));
    server.closeAllConnections();
    await closed;
    forwarder.close();
    logger.info('proxy.stopped', { port });
  }

  const address = `http://127.0.0.1:${port}`;
  return {
    port,
    get secret() {
      return secret;
    },
    renewSecret: () => {
      secret = newSecret();
      server.closeAllConnections();
    },
    urls: { llm: address + PROXY_LLM_PREFIX, backend: address + PROXY_BACKEND_PREFIX },
    stop: () => {
      stopped ??= stop();
      return stopped;
    },
  };
}

const newSecret = () => `proxy:${randomBytes(32).toString('base64url')}`;

/** Where a path leads, and how large its requests may be. */
function findRoute(path: string, base: string) {
  const routes = [
    {
      prefix: PROXY_LLM_PREFIX,
      target: joinUrl(base, UPSTREAM_LLM_SUFFIX),
      limitBytes: MAX_MODEL_BODY_BYTES,
    },
    {
      prefix: PROXY_BACKEND_PREFIX,
      target: joinUrl(base, ''),
      limitBytes: MAX_BUFFERED_BODY_BYTES,
    },
  ];
  for (const { prefix, target, limitBytes } of routes) {
    if (path !== prefix && !path.startsWith(`${prefix}/`)) continue;
    const url = target + path.slice(prefix.length);
    // "/../" must not lead out of the part of the backend that the prefix stands for.
    if (URL.canParse(url) && !isBelow(new URL(url), new URL(target))) return undefined;
    return { url, limitBytes };
  }
  return undefined;
}

function isBelow(url: URL, target: URL): boolean {
  const folder = joinUrl(target.pathname, '/');
  return url.pathname === target.pathname || url.pathname.startsWith(folder);
}

function joinUrl(base: string, suffix: string): string {
  const trimmed = base.replace(/\/+$/, '');
  if (!suffix) return trimmed;
  return trimmed + (suffix.startsWith('/') ? suffix : `/${suffix}`);
}

function extractProvidedSecret({ headers }: IncomingMessage): string | undefined {
  const { authorization } = headers;
  const presented = authorization?.startsWith('Bearer ')
    ? authorization.slice('Bearer '.length)
    : String(headers['x-api-key'] ?? '');
  // A web token is somebody's sign-in, never our secret.
  return presented && !presented.startsWith('eyJ') ? presented : undefined;
}

/** Compares in a time that tells nothing about where two texts differ. */
function constantTimeEqual(a: string, b: string): boolean {
  const length = Math.max(Buffer.byteLength(a), Buffer.byteLength(b));
  const padded = (text: string) => {
    const bytes = Buffer.alloc(length);
    bytes.write(text);
    return bytes;
  };
  const equal = timingSafeEqual(padded(a), padded(b));
  return equal && Buffer.byteLength(a) === Buffer.byteLength(b);
}

export function createConsoleLogger(): ProxyLogger {
  const write =
    (level: 'info' | 'warn' | 'error'): ProxyLogger['info'] =>
    (event, fields = {}) =>
      console[level](`[auth-proxy] ${event}`, fields);
  return { info: write('info'), warn: write('warn'), error: write('error') };
}
