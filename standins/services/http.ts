/*
 * Turns a Node request into an Incoming with its body read and parsed, and writes a Reply back in
 * the form its body calls for. Handlers in between need not touch the streams. Unreadable input is
 * thrown as BadRequest, which the server answers with 400.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { fieldsOf } from '../../bridge/shared/json';

/** One request with its body read. */
export interface Incoming {
  method: string;
  path: string;
  query: URLSearchParams;
  bytes: Buffer;
  /** The parsed JSON body; undefined without one. */
  body: unknown;
  request: IncomingMessage;
  response: ServerResponse;
}

export interface Reply {
  status: number;
  body?: unknown;
  headers?: Record<string, string>;
}

const MAX_BODY_BYTES = 64 * 1024 * 1024;

/** Thrown for what no family of routes can read; every family answers it alike. */
export class BadRequest extends Error {}

export async function readIncoming(
  request: IncomingMessage,
  response: ServerResponse,
): Promise<Incoming> {
  // The request holds only path and query, so a host is put in front to make it parseable.
  const url = new URL(`http://localhost${request.url}`);
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of request) {
    size += chunk.length;
    // Checked while reading, so an oversized body is not collected to its end. Exactly 64 MiB
    // still passes.
    if (size > MAX_BODY_BYTES) throw new BadRequest('The body is too large');
    chunks.push(chunk);
  }
  const bytes = Buffer.concat(chunks);
  return {
    method: request.method ?? 'GET',
    path: url.pathname,
    query: url.searchParams,
    bytes,
    body: parseBody(request.headers['content-type'], bytes),
    request,
    response,
  };
}

function parseBody(type = '', bytes: Buffer): unknown {
  if (!bytes.length) return undefined;
  if (type.includes('json')) {
    try {
      return JSON.parse(bytes.toString('utf8'));
    } catch {
      throw new BadRequest('The body is not valid JSON');
    }
  }
  if (type.includes('x-www-form-urlencoded')) {
    // When a field is repeated, its last value wins.
    return Object.fromEntries(new URLSearchParams(bytes.toString('utf8')));
  }
  return undefined;
}

/** The parts of an uploaded form. */
export async function readForm({ request, bytes }: Pick<Incoming, 'request' | 'bytes'>) {
  // The original content type carries the boundary between the parts, without which the form can't
  // be split.
  const headers = { 'content-type': request.headers['content-type'] ?? '' };
  return new Response(new Uint8Array(bytes), { headers }).formData().catch(() => {
    throw new BadRequest('The body is not a form');
  });
}

export function sendReply(response: ServerResponse, { status, body, headers }: Reply) {
  // A handler may have streamed its own answer already, and headers can't be sent twice.
  if (response.destroyed || response.headersSent) return;
  if (body === undefined) {
    response.writeHead(status, headers).end();
  } else if (typeof body === 'string') {
    response.writeHead(status, { 'content-type': 'text/html; charset=utf-8', ...headers });
    response.end(body);
  } else {
    // The reply's own headers come last, so they can replace the default type. A null body is sent
    // as JSON null; only undefined means no body.
    response.writeHead(status, { 'content-type': 'application/json', ...headers });
    response.end(JSON.stringify(body));
  }
}

export function bearer(request: IncomingMessage): string {
  return /^Bearer (.+)$/i.exec(request.headers.authorization ?? '')?.[1] ?? '';
}

/** A body's fields, or none: for handlers that check each field by themselves. */
export const fields = fieldsOf;

/** A number in a query. */
export function wholeNumber(value: string | null, fallback: number): number {
  // '20' gives 20 and '0' gives 0, while '', '-1' and '1.5' give the fallback.
  return value && /^\d+$/.test(value) ? Number(value) : fallback;
}

export const text = (value: unknown): string => (typeof value === 'string' ? value : '');
