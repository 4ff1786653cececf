import type { IncomingMessage, ServerResponse } from 'node:http';

/** How long a client may go on sending after its body has become too large. */
const OVER_LIMIT_GRACE_MS = 5_000;

export function respondJson(response: ServerResponse, status: number, body: object): void {
  const text = JSON.stringify(body);
  response.writeHead(status, {
    'content-type': 'application/json',
    'content-length': Buffer.byteLength(text),
  });
  response.end(text);
}

/**
 * Reads the whole body, since a repeat has to send it again. One over the limit is read to its end but
 * not kept (a client that is cut off in mid-sentence never reads the answer); the result is then null.
 */
export function readRequestBody(
  request: IncomingMessage,
  limitBytes: number,
): Promise<Buffer | null> {
  return new Promise((resolve, reject) => {
    let chunks: Buffer[] = [];
    let size = 0;
    let grace: NodeJS.Timeout | undefined;
    request.on('data', (chunk: Buffer) => {
      size += chunk.length;
      if (size <= limitBytes) {
        chunks.push(chunk);
      } else if (!grace) {
        chunks = [];
        grace = setTimeout(() => request.destroy(), OVER_LIMIT_GRACE_MS);
      }
    });
    request.on('end', () => resolve(grace ? null : Buffer.concat(chunks, size)));
    request.on('error', reject);
    request.on('close', () => {
      clearTimeout(grace);
      reject(new Error('The client went away'));
    });
  });
}
