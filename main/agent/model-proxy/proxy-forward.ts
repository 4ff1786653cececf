import type { IncomingMessage, ServerResponse } from 'node:http';
import { pipeline } from 'node:stream/promises';
import { readRequestBody, respondJson } from './proxy-request';
import { createUpstream, HOP_BY_HOP_HEADERS } from './proxy-upstream';

type LogEntry = (event: string, fields?: Record<string, unknown>) => void;
export interface ProxyLogger {
  info: LogEntry;
  warn: LogEntry;
  error: LogEntry;
}

export interface ForwarderDeps {
  getFreshToken(options: { force: boolean }): Promise<string | null | undefined>;
  /** The backend refuses the user's token, and no better one is to be had. */
  onAuthFailure?(refusedToken: string): void | Promise<void>;
  logger: ProxyLogger;
}

interface Route {
  /** As the client asked for it; for the log. */
  path: string;
  url: string;
  limitBytes: number;
}

/** Passes requests on as the signed-in user, with one repeat when the backend refuses the token. */
export function createForwarder({ getFreshToken, onAuthFailure, logger }: ForwarderDeps) {
  const upstream = createUpstream();

  async function forward(request: IncomingMessage, response: ServerResponse, route: Route) {
    const { path, url, limitBytes } = route;
    let body: Buffer | null;
    try {
      body = await readRequestBody(request, limitBytes);
    } catch (error) {
      if (request.socket.destroyed) return logger.info('forward.client_aborted', { path });
      logger.error('forward.read_body_failed', { error: String(error) });
      return respondJson(response, 400, { error: 'request_read_failed' });
    }
    if (!body) {
      logger.warn('forward.payload_too_large', { path });
      return respondJson(response, 413, { error: 'payload_too_large', limitBytes });
    }

    const token = await safeGetToken(false);
    if (!token) {
      logger.warn('forward.no_initial_token', { path });
      return respondJson(response, 401, {
        error: 'no_session',
        message: 'No access token available',
      });
    }

    const first = await upstream.attempt(request, response, { url, body, token });
    if (first.kind === 'aborted') return logger.info('forward.client_aborted', { path });
    if (first.kind === 'upstream_error') {
      logger.error('forward.upstream_error', { path, error: first.message });
      return respondUnreachable(response, first.message);
    }
    if (first.answer.statusCode !== 401) {
      const status = first.answer.statusCode;
      if (await passBack(first.answer, response, path))
        logger.info('forward.ok', { path, status, bytesIn: body.length });
      return;
    }

    first.answer.resume();
    logger.info('forward.upstream_401_first_attempt', { path });
    const fresh = await safeGetToken(true);
    if (!fresh || fresh === token) {
      logger.warn('forward.refresh_yielded_no_new_token', { path, hadRefreshed: Boolean(fresh) });
      await reportAuthFailure(token);
      return respondJson(response, 401, {
        error: 'session_expired',
        message: 'Please sign in again',
      });
    }
    if (response.destroyed) return logger.info('forward.client_gone_before_retry', { path });

    const second = await upstream.attempt(request, response, { url, body, token: fresh });
    if (second.kind === 'aborted') return logger.info('forward.client_aborted_on_retry', { path });
    if (second.kind === 'upstream_error') {
      logger.error('forward.upstream_error_on_retry', { path, error: second.message });
      return respondUnreachable(response, second.message);
    }
    const status = second.answer.statusCode;
    if (status === 401) {
      logger.warn('forward.upstream_401_after_retry', { path });
      await reportAuthFailure(fresh);
    }
    const passed = await passBack(second.answer, response, path);
    if (passed && status !== 401) logger.info('forward.ok_after_retry', { path, status });
  }

  /**
   * Streams the answer as it arrives. One that breaks off breaks off for the client too. Returns whether
   * the client has it all; one that leaves, as the agent does when it is stopped, is no failure.
   */
  async function passBack(answer: IncomingMessage, response: ServerResponse, path: string) {
    let clientLeft = false;
    response.once('close', () => {
      clientLeft = !response.writableFinished && !answer.errored;
    });
    const headers = Object.entries(answer.headers).filter(
      ([name]) => !HOP_BY_HOP_HEADERS.has(name),
    );
    response.writeHead(answer.statusCode ?? 502, Object.fromEntries(headers));
    response.flushHeaders();
    try {
      await pipeline(answer, response);
      return true;
    } catch (error) {
      if (clientLeft) logger.info('forward.client_aborted', { path });
      else logger.warn('forward.answer_cut_short', { path, error: String(error) });
      return false;
    }
  }

  async function safeGetToken(force: boolean) {
    try {
      return await getFreshToken({ force });
    } catch (error) {
      logger.error('forward.getFreshToken_threw', { force, error: String(error) });
      return null;
    }
  }

  async function reportAuthFailure(refusedToken: string) {
    try {
      await onAuthFailure?.(refusedToken);
    } catch (error) {
      logger.error('forward.onAuthFailure_threw', { error: String(error) });
    }
  }

  return { forward, close: upstream.close };
}

function respondUnreachable(response: ServerResponse, message: string) {
  respondJson(response, 502, { error: 'upstream_unreachable', message });
}
