import { forward, play, refuse } from './backend/model-route';
import { bearer, type Incoming, type Reply, text } from './http';

/** With this key anybody can try what an own model key does. */
export const PRACTICE_KEY = 'sk-ant-practice';

/** The model API as it is reached with a user's own key. Every key but the practice one is real. */
export async function answerOwnKey(incoming: Incoming): Promise<Reply | undefined> {
  const { method, path, request, response } = incoming;
  // The official client sends the key in the other header.
  const key = text(request.headers['x-api-key']) || bearer(request);
  const route = `${method} ${path}`;
  if (route !== 'GET /v1/models' && route !== 'POST /v1/messages') {
    refuse(response, 404, 'not_found_error', 'Not found');
  } else if (key !== PRACTICE_KEY) await forward(incoming, key, path);
  else if (method === 'POST') await play(incoming);
  else return { status: 200, body: { data: [], has_more: false } };
  return undefined;
}
