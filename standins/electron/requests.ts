/*
 * Decides what becomes of each request that Chromium pauses. `interception` gives the patterns for
 * which it pauses, and `answerRequest` then settles one request with a single verdict: fail it,
 * fulfil it from the application's handler, or let it continue. A paused request waits until it
 * gets such a command, so errors must end in one as well.
 */
import type { Session } from 'electron';
import type { Loading } from './loading';
import { handlerFor, privilegedSchemes } from './protocol';

export interface PausedRequest {
  requestId: string;
  request: { url: string; method: string; headers: Record<string, string>; postData?: string };
  frameId: string;
  resourceType: string;
  /**
   * There when the request follows a redirect; only its presence is used.
   */
  redirectedRequestId?: string;
}

type Command = (method: string, params: object) => Promise<unknown>;

/** Chromium asks before it loads a document, and for whatever is at the application's schemes. */
export function interception() {
  // Documents are paused at any address, because a navigation may have to be refused. The
  // application's schemes are paused for every type of resource: `app` becomes the pattern
  // `app:*`.
  const documents = { urlPattern: '*', resourceType: 'Document' };
  const own = privilegedSchemes().map((scheme) => ({ urlPattern: `${scheme}:*` }));
  return { patterns: [documents, ...own] };
}

export async function answerRequest(
  { requestId, request, frameId, resourceType, redirectedRequestId }: PausedRequest,
  session: Session,
  loading: Loading,
  command: Command,
): Promise<void> {
  const handler = handlerFor(session, request.url);
  try {
    // Only documents are put to `loading`; images, scripts and the like pass without asking. A
    // refused document never reaches the handler.
    const mayLoad =
      resourceType !== 'Document' ||
      loading.allows(frameId, request.url, redirectedRequestId !== undefined);
    if (!mayLoad) await command('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
    else if (handler) {
      const response = await handler(
        new Request(request.url, { method: request.method, headers: request.headers }),
      );
      // The protocol carries bodies as base64, which also keeps binary files whole.
      const body = Buffer.from(await response.arrayBuffer()).toString('base64');
      const headers = [...response.headers].map(([name, value]) => ({ name, value }));
      const answer = { responseCode: response.status, responseHeaders: headers, body };
      await command('Fetch.fulfillRequest', { requestId, ...answer });
    } else await command('Fetch.continueRequest', { requestId });
  } catch (error) {
    // Logged only where the application has a handler, since its code may be the cause.
    if (handler) console.error(`The answer for ${request.url} failed:`, error);
    // The request is gone with its page, or must not hang.
    await command('Fetch.failRequest', { requestId, errorReason: 'Failed' }).catch(() => {});
  }
}
