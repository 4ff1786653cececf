/*
 * Keeps the application's own URL schemes and answers requests in the main process. Scheme names
 * are shared by the whole process, while handlers belong to one session. `protocolOf` must run for
 * a session before `handlerFor` can find anything there. The names tell Chromium which requests to
 * pause, and the handler found by a paused request's address then makes the answer. Below that,
 * `netFetch` adds local files to Node's fetch, and `netRequest` picks Node's plain or secure
 * client.
 */
import { readFile } from 'node:fs/promises';
import { request as requestPlain } from 'node:http';
import { request as requestSecure } from 'node:https';
import { extname } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { ClientRequestConstructorOptions, CustomScheme, Protocol, Session } from 'electron';
import { strict } from './strict';

type Handler = (request: Request) => Response | Promise<Response>;

const schemes = new Set<string>();
/**
 * Keyed weakly, so that the handlers go when their session does.
 */
const handlers = new WeakMap<Session, Map<string, Handler>>();

export const privilegedSchemes = () => [...schemes];

export function handlerFor(session: Session, url: string): Handler | undefined {
  return handlers.get(session)?.get(url.slice(0, url.indexOf(':')));
}

export function protocolOf(session: Session): Protocol {
  const own = new Map<string, Handler>();
  handlers.set(session, own);
  return strict<Protocol>('protocol', {
    registerSchemesAsPrivileged(list: CustomScheme[]) {
      for (const { scheme } of list) schemes.add(scheme);
    },
    handle(scheme: string, handler: Handler) {
      // A scheme has one handler per session; it must be unhandled before another can take its
      // place.
      if (own.has(scheme)) throw new Error(`Failed to register protocol: ${scheme}`);
      // Added here too, so that a scheme that was never registered as privileged is still among
      // the patterns of pages prepared from now on. `unhandle` leaves the name in place.
      schemes.add(scheme);
      own.set(scheme, handler);
    },
    unhandle: (scheme: string) => void own.delete(scheme),
    isProtocolHandled: (scheme: string) => own.has(scheme),
  });
}

const contentTypes: Record<string, string> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.svg': 'image/svg+xml',
  '.pdf': 'application/pdf',
  '.csv': 'text/csv',
  '.json': 'application/json',
  '.txt': 'text/plain',
  '.html': 'text/html',
  '.xlsx': 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  '.docx': 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
};

/** `net.fetch`: what Node's own does, and local files. */
export async function netFetch(input: string | Request, init?: RequestInit): Promise<Response> {
  const url = typeof input === 'string' ? input : input.url;
  if (!url.startsWith('file:')) return fetch(input, init);
  const path = fileURLToPath(url);
  let bytes: Buffer<ArrayBuffer>;
  try {
    bytes = (await readFile(path)) as Buffer<ArrayBuffer>;
  } catch {
    // Any failed read ends here, also that of a folder or of a file without permission.
    throw new Error('net::ERR_FILE_NOT_FOUND');
  }
  // The ending decides, whatever its case: `Photo.PNG` is image/png, and an unlisted ending is
  // sent as plain bytes.
  const type = contentTypes[extname(path).toLowerCase()] ?? 'application/octet-stream';
  return new Response(bytes, { headers: { 'content-type': type } });
}

/** `net.request`: Node's own request has the same methods and events. */
export function netRequest({ session: _, ...options }: ClientRequestConstructorOptions) {
  // `session` is taken out above, as Node's request has no such option. Any protocol but `https:`,
  // or none, goes to the plain client.
  return (options.protocol === 'https:' ? requestSecure : requestPlain)(options as object);
}
