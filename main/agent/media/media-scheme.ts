import { pathToFileURL } from 'node:url';
import { net, protocol } from 'electron';
import { findMedia, isMediaName } from './media-store';

/** Lets the page show stored files: `media://<hash>.<extension>`. */
export function registerMediaProtocol(): void {
  protocol.handle('media', ({ url }) => answerMediaRequest(url));
}

export async function answerMediaRequest(url: string): Promise<Response> {
  const { host, pathname } = new URL(url);
  const name = `${host}${pathname}`.replace(/^\/+|\/+$/g, '');
  if (!name.includes('.')) return new Response('Invalid media URL', { status: 400 });
  if (!isMediaName(name)) return new Response('Invalid media reference', { status: 400 });
  const path = findMedia(name);
  if (!path) return new Response('Not found', { status: 404 });
  return net.fetch(pathToFileURL(path).href);
}
